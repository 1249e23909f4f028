/**
 * Stands in for the system's own encryption, with a key in a file beside what it encrypts: enough to
 * keep a development run's sign-in out of searches and copies of its file, and for nothing more.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import type { StringEncryption } from '../desktopRuntime.ts';

const CIPHER = 'aes-256-gcm';
const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

export function createStringEncryption(
  keyFile: () => string,
  isAvailable: () => boolean,
): StringEncryption {
  function key(): Buffer {
    const file = keyFile();
    try {
      return readFileSync(file);
    } catch {
      mkdirSync(dirname(file), { recursive: true });
      writeFileSync(file, randomBytes(KEY_BYTES), { mode: 0o600 });
      return readFileSync(file);
    }
  }

  return {
    isAvailable,
    encrypt(text) {
      const nonce = randomBytes(NONCE_BYTES);
      const cipher = createCipheriv(CIPHER, key(), nonce);
      const encrypted = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      return Buffer.concat([nonce, cipher.getAuthTag(), encrypted]);
    },
    decrypt(bytes) {
      const nonce = bytes.subarray(0, NONCE_BYTES);
      const encrypted = bytes.subarray(NONCE_BYTES + TAG_BYTES);
      const decipher = createDecipheriv(CIPHER, key(), nonce);
      decipher.setAuthTag(bytes.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES));
      return decipher.update(encrypted, undefined, 'utf8') + decipher.final('utf8');
    },
  };
}
