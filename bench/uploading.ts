/**
 * A recording of a quarter of a gigabyte sent over loopback, beside tus-js-client sending the same
 * file to the same server: no slower, and with less memory. Each sends from a process of its own.
 */
import { fork, type ChildProcess } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { appendFileSync, existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { FINISHING_FILE_NAME } from '../programs/recordings/recordingIsOver.ts';
import { JOINED_FILE_NAME } from '../programs/finish/joining/joinedRecording.ts';
import { theJoinedFileIs } from '../programs/finish/notes/sendingSteps.ts';
import type { WhatItTook } from './uploading/whatItTook.ts';

const MIB = 1024 * 1024;
const FILE_MIB = 256;
const ROUNDS = 9;
const SENDERS = { Ondraval: 'byOndraval.ts', 'tus-js-client': 'byTusJsClient.ts' };
/** The server keeps files in memory where it can: its disk is not what is measured. */
const SERVERS_DISK = existsSync('/dev/shm') ? '/dev/shm' : tmpdir();

export async function run(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'ondraval-bench-'));
  const kept = mkdtempSync(join(SERVERS_DISK, 'ondraval-bench-'));
  const server = fork(join(import.meta.dirname, 'uploading/server.ts'), [kept]);
  const took: Record<string, WhatItTook[]> = {};
  try {
    for (let written = 0; written < FILE_MIB; written += 1) {
      appendFileSync(join(folder, JOINED_FILE_NAME), randomBytes(MIB));
    }
    const [port] = (await messageOf(server)) as [number];
    for (let round = 0; round < ROUNDS; round += 1) {
      for (const [name, program] of Object.entries(SENDERS)) {
        rmSync(join(folder, FINISHING_FILE_NAME), { force: true });
        await theJoinedFileIs(folder, '0'.repeat(64), FILE_MIB * MIB);
        const path = join(import.meta.dirname, 'uploading', program);
        const sender = fork(path, [folder, `http://127.0.0.1:${port}/files/`]);
        const [figures] = (await messageOf(sender)) as [WhatItTook];
        (took[name] ??= []).push(figures);
        for (const file of readdirSync(kept)) rmSync(join(kept, file));
      }
    }
  } finally {
    server.kill();
    for (const made of [folder, kept]) rmSync(made, { recursive: true });
  }
  const rows = Object.entries(took).map(([name, rounds]) => [
    name,
    {
      'MiB a second': Math.round((FILE_MIB * 1000) / least(rounds, 'milliseconds')),
      'processor, ms': Math.round(least(rounds, 'processorMilliseconds')),
      'memory for it, MiB': Math.round(least(rounds, 'memoryMiB')),
    },
  ]);
  console.table(Object.fromEntries(rows));
}

async function messageOf(program: ChildProcess): Promise<unknown[]> {
  const ended = once(program, 'exit').then(() => null);
  const message = await Promise.race([once(program, 'message'), ended]);
  if (message === null) throw new Error('the program ended without a word');
  return message;
}

/** The best round counts, as whatever else the computer does only makes one worse. */
function least(rounds: WhatItTook[], figure: keyof WhatItTook): number {
  return Math.min(...rounds.map((round) => round[figure]));
}
