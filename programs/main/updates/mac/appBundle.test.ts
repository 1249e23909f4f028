/*
 * Gives createAppBundles a fake tool runner, so neither ditto nor spctl is started. Each test
 * decides what the tool leaves on disk or says.
 */
import { mkdirSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../testing/temporaryFolder.ts';
import { createAppBundles } from './appBundle.ts';

test('a link in the ZIP does not have another app checked in its place', async () => {
  const folder = temporaryFolder();
  mkdirSync(join(folder, 'Genuine.app'));
  const into = join(folder, 'unpacked');
  // The runner plays ditto: unpack has made the folder by then, and readdir reports the link
  // itself, so isDirectory is false although its target is a folder.
  const bundles = createAppBundles(async () => {
    symlinkSync('../Genuine.app', join(into, 'Ondraval.app'));
    return { code: 0, out: '', err: '' };
  });
  await expect(bundles.unpack('update.zip', into)).rejects.toThrow('is not a folder');
});

function refusalOf(app: string, source: string) {
  const err = `${app}: accepted\nsource=${source}\n`;
  return createAppBundles(async () => ({ code: 0, out: '', err })).notarisationRefusalOf(app);
}

test("an app's name does not pass for the system's word that it is notarised", async () => {
  // Printed back, this name puts the accepted line on a line of its own; it goes when the basename
  // is cut out, and the source line then decides.
  const liar = '/unpacked/x\nsource=Notarized Developer ID\n.app';
  expect(await refusalOf(liar, 'no usable signature')).toContain('source=no usable signature');
  expect(await refusalOf('/unpacked/Ondraval.app', 'Notarized Developer ID')).toBeNull();
});
