/*
 * Runs the request answers and the real store together on a file in a temporary folder, with a
 * pretend keychain that can be locked. Requests go in by channel name, and what the finishing
 * process is told and what is logged collect in lists. What it was told is compared as a whole
 * list, so order and repeats count.
 */
import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { DESKTOP_CHANNELS } from '../../../protocol/bridge.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { until } from '../../../testing/until.ts';
import type { RequestSender, StringEncryption } from '../runtime/desktopRuntime.ts';
import { answerTokenRequests, MESSAGE_NO_TOKEN_TO_KEEP } from './tokenRequests.ts';
import { createTokenStore, MESSAGE_NO_ENCRYPTION } from './tokenStore.ts';

const SENDER: RequestSender = { address: null, push: () => {} };

/** Stands in for a keychain: what it did not encrypt it cannot decrypt. */
function aKeychain() {
  const keychain = {
    isUnlocked: true,
    // Looks at the field at each call, so a test can lock or unlock the keychain under a store
    // that already holds it.
    isAvailable: () => keychain.isUnlocked,
    encrypt: (text: string) => Buffer.from(`encrypted ${Buffer.from(text).toString('hex')}`),
    decrypt(bytes: Uint8Array) {
      const text = Buffer.from(bytes).toString();
      if (!text.startsWith('encrypted ')) throw new Error('not mine');
      return Buffer.from(text.slice('encrypted '.length), 'hex').toString();
    },
  };
  return keychain satisfies StringEncryption;
}

async function aSignIn(setUp: (file: string) => void = () => {}, keychain = aKeychain()) {
  const file = join(temporaryFolder(), 'data', 'session-token');
  mkdirSync(join(file, '..'));
  setUp(file);
  const told: (string | null)[] = [];
  const lines: string[] = [];
  const answers = new Map<string, (sender: RequestSender, ...given: unknown[]) => unknown>();
  const finishingIsReady: (() => void)[] = [];
  answerTokenRequests({
    answer: (channel, answer) => void answers.set(channel, answer),
    store: createTokenStore(keychain, file),
    finishing: {
      tokenChanged: (token) => void told.push(token),
      onReady: (listener) => void finishingIsReady.push(listener),
    },
    log: (line) => void lines.push(line),
  });
  // The first read tells the finishing process something even when it fails, so this wait ends
  // either way and the list starts with that entry.
  await until('the kept sign-in to be read', () => told.length === 1);
  const ask = (name: keyof typeof DESKTOP_CHANNELS, given?: unknown) =>
    Promise.resolve(answers.get(DESKTOP_CHANNELS[name])?.(SENDER, given));
  const finishingStarts = async () => {
    for (const listener of finishingIsReady) listener();
    // The store answers in turn, so this waits for the read that the start asks for.
    await ask('readSessionToken').catch(() => {});
  };
  return { file, keychain, told, lines, ask, finishingStarts };
}

test('a sign-in is kept encrypted, for its owner alone, and told to every finishing process', async () => {
  const { file, told, lines, ask, finishingStarts } = await aSignIn();
  // The mode given to writeFile counts only for a file that it creates, so if this one were not
  // removed first, the kept file would have its ordinary access rights instead of 0600.
  writeFileSync(`${file}.incoming`, 'cut short by a crash');
  await ask('keepSessionToken', 'secret-token');
  expect(statSync(file).mode & 0o777).toBe(0o600);
  expect(readFileSync(file, 'utf8')).not.toContain('secret');
  expect(existsSync(`${file}.incoming`)).toBe(false);
  expect(await ask('readSessionToken')).toBe('secret-token');
  await finishingStarts();
  expect(told).toEqual([null, 'secret-token', 'secret-token']);
  expect(lines).toEqual([]);
});

test('a sign-out asked right after a sign-in has the last word', async () => {
  const { file, told, ask } = await aSignIn();
  // Both are asked before either is done; the store takes them in turn, so the file is written and
  // then removed.
  await Promise.all([ask('keepSessionToken', 'secret-token'), ask('forgetSessionToken')]);
  expect(told).toEqual([null, 'secret-token', null]);
  expect(existsSync(file)).toBe(false);
});

test('a sign-in that nobody can ever read is removed, and an empty one is none', async () => {
  const { file, ask } = await aSignIn((file) => writeFileSync(file, 'of another computer'));
  expect(existsSync(file)).toBe(false);
  // This one decrypts without an error, so it reads as null but stays, unlike the one above.
  writeFileSync(file, aKeychain().encrypt(''));
  expect(await ask('readSessionToken')).toBeNull();
  expect(existsSync(file)).toBe(true);
});

test('with the keychain locked nothing is lost, and nothing said that is not so', async () => {
  const keychain = aKeychain();
  keychain.isUnlocked = false;
  const { file, told, lines, ask, finishingStarts } = await aSignIn(
    (file) => writeFileSync(file, keychain.encrypt('old-token')),
    keychain,
  );
  await expect(ask('readSessionToken')).rejects.toThrow(MESSAGE_NO_ENCRYPTION);
  await expect(ask('keepSessionToken', 'new-token')).rejects.toThrow(MESSAGE_NO_ENCRYPTION);
  // This failed read is logged and tells nothing, so the one null is still that of the start. The
  // two lines come from the first read and from this one; the refused requests log none.
  await finishingStarts();
  expect(told).toEqual([null]);
  expect(lines).toHaveLength(2);
  keychain.isUnlocked = true;
  await finishingStarts();
  expect(told).toEqual([null, 'old-token']);
  expect(existsSync(file)).toBe(true);
});

test('what is no sign-in is refused, and a failed sign-out is still told to the finishing', async () => {
  const { file, told, ask } = await aSignIn();
  for (const given of ['', 5, undefined]) {
    await expect(ask('keepSessionToken', given)).rejects.toThrow(MESSAGE_NO_TOKEN_TO_KEEP);
  }
  // A folder with something in it now stands where the file would, and a removal that isn't
  // recursive fails on it even with force.
  mkdirSync(join(file, 'in the way'), { recursive: true });
  await expect(ask('forgetSessionToken')).rejects.toThrow();
  // The second null is from the failed sign-out; the refused tokens told nothing.
  expect(told).toEqual([null, null]);
});
