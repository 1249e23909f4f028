/**
 * Keeps the sign-in to vorbels on this computer, in a file that only this person can read and that
 * the system has encrypted.
 */
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { codeOf } from '../../shared/errors.ts';
import { replaceWhenFree } from '../../shared/files/whenFree.ts';
import { createTurns } from '../../shared/turns.ts';
import type { StringEncryption } from '../runtime/desktopRuntime.ts';

export type TokenStore = {
  read(): Promise<string | null>;
  keep(token: string): Promise<void>;
  forget(): Promise<void>;
};

export const MESSAGE_NO_ENCRYPTION = 'This computer is not letting Ondraval encrypt its sign-in.';

const OWNER_ONLY = 0o600;
const BEING_WRITTEN = '.incoming';

/**
 * Reads and changes are done in the order asked, so that no sign-in comes back after a sign-out.
 */
export function createTokenStore(encryption: StringEncryption, file: string): TokenStore {
  const inTurn = createTurns();
  const incoming = file + BEING_WRITTEN;

  async function read(): Promise<string | null> {
    const encrypted = await bytesOf(file);
    if (encrypted === null) return null;
    // The file is kept: it can be read once the person has unlocked what holds the key.
    if (!encryption.isAvailable()) throw new Error(MESSAGE_NO_ENCRYPTION);
    let token: string;
    try {
      token = encryption.decrypt(encrypted);
    } catch {
      // The file is another person's, another computer's or damaged: nobody can ever read it.
      await forget();
      return null;
    }
    return token === '' ? null : token;
  }

  async function keep(token: string): Promise<void> {
    if (!encryption.isAvailable()) throw new Error(MESSAGE_NO_ENCRYPTION);
    const encrypted = encryption.encrypt(token);
    await mkdir(dirname(file), { recursive: true });
    // A file left by a crash would keep its own access rights.
    await rm(incoming, { force: true });
    await writeFile(incoming, encrypted, { mode: OWNER_ONLY });
    await replaceWhenFree(incoming, file);
  }

  async function forget(): Promise<void> {
    await rm(file, { force: true });
    await rm(incoming, { force: true });
  }

  return {
    read: () => inTurn(read),
    keep: (token) => inTurn(() => keep(token)),
    forget: () => inTurn(forget),
  };
}

async function bytesOf(file: string): Promise<Uint8Array | null> {
  try {
    return await readFile(file);
  } catch (error) {
    if (codeOf(error) === 'ENOENT') return null;
    throw error;
  }
}
