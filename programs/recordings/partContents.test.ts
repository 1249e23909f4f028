/*
 * Writes parts to a temporary folder and checks what the two readers make of them: the totals, the
 * frames handed on, and which names are refused.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { adtsHeaderFor } from '../shared/sound/adts.ts';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';
import { countThePart, readThePart } from './partContents.ts';

function frameOf(bytes: number): Uint8Array {
  return Buffer.concat([adtsHeaderFor(bytes), Buffer.alloc(bytes, 1)]);
}

test('the whole frames of a part are counted, across many reads, and a cut or empty one is left', async () => {
  const folder = temporaryFolder();
  const whole = Array.from({ length: 1000 }, () => frameOf(170));
  writeFileSync(
    join(folder, 'part-1.aac'),
    Buffer.concat([frameOf(0), ...whole, frameOf(170).subarray(0, 50)]),
  );
  // The 177,000 bytes of whole frames take several reads, so frames are split between them. The 57
  // bytes left are the empty frame's 7-byte header and the 50 bytes of the cut frame.
  const counted = { frames: 1000, soundBytes: 170_000, bytesLeftUnread: 57 };
  expect(await countThePart(folder, 'part-1.aac')).toEqual(counted);

  let taken = 0;
  await readThePart(folder, 'part-1.aac', async (frames) => void (taken += frames.length));
  expect(taken).toBe(1000);
});

test('a part that is not there holds nothing, and no other name is opened', async () => {
  const folder = temporaryFolder();
  const nothing = { frames: 0, soundBytes: 0, bytesLeftUnread: 0 };
  expect(await countThePart(folder, 'part-2.aac')).toEqual(nothing);
  // None of these files exists either, so only the name check can make the call fail: a missing
  // part resolves to zeros.
  for (const name of ['part-0.aac', 'part-01.aac', '../part-1.aac', 'part-1.aac\n']) {
    await expect(countThePart(folder, name)).rejects.toThrow("which is not a part's name");
  }
});
