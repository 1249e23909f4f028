/** Writes one part's file. Its bytes wait in a queue, so that nobody waits for the disk. */
import { open, readdir, rename } from 'node:fs/promises';

export type RecorderFileSystem = {
  /** Fails when there is a file of the name already: no recording is replaced or added to. */
  createNew(path: string): Promise<NewFile>;
  namesIn(folder: string): Promise<string[]>;
  rename(from: string, to: string): Promise<void>;
};

export type NewFile = {
  append(bytes: Uint8Array): Promise<void>;
  sync(): Promise<void>;
  /** Waits for what is under way on the file. */
  close(): Promise<void>;
};

export const realFileSystem: RecorderFileSystem = {
  async createNew(path) {
    const file = await open(path, 'wx');
    return {
      append: (bytes) => file.appendFile(bytes),
      sync: () => file.sync(),
      close: () => file.close(),
    };
  },
  namesIn: (folder) => readdir(folder),
  rename,
};

export type PartFile = {
  write(bytes: Uint8Array): void;
  /** Forces what is written to the disk; nothing while the file isn't open. */
  sync(): void;
  /** What waits is still written and forced to the disk before the file is closed. */
  end(): void;
  /** 0 once the file has failed: nothing more of it will be written. */
  bytesWaiting(): number;
  /** Settles for a failed file too, and never rejects. */
  readonly closed: Promise<void>;
};

export type PartFileListener = {
  opened(): void;
  written(): void;
  notSynced(error: unknown): void;
  /** Told at most once, with the number of writes that the file never took. */
  failed(error: unknown, writesLost: number): void;
};

export function createPartFile(
  path: string,
  fileSystem: RecorderFileSystem,
  listener: PartFileListener,
): PartFile {
  let waiting: Uint8Array[] = [];
  let bytesWaiting = 0;
  let writesWaiting = 0;
  let file: NewFile | null = null;
  let ended = false;
  let failed = false;
  let syncing = false;
  let somethingCame: (() => void) | null = null;

  function fail(error: unknown): void {
    if (failed) return;
    failed = true;
    waiting = [];
    bytesWaiting = 0;
    listener.failed(error, writesWaiting);
  }

  async function writeUntilTheEnd(to: NewFile): Promise<void> {
    while (waiting.length > 0 || !ended) {
      if (waiting.length === 0) {
        await new Promise<void>((resolve) => (somethingCame = resolve));
        continue;
      }
      const bytes = Buffer.concat(waiting);
      const writes = waiting.length;
      waiting = [];
      await to.append(bytes);
      bytesWaiting -= bytes.length;
      writesWaiting -= writes;
      listener.written();
    }
    await to.sync();
  }

  async function run(): Promise<void> {
    try {
      file = await fileSystem.createNew(path);
      listener.opened();
      await writeUntilTheEnd(file);
    } catch (error) {
      fail(error);
    }
    const toClose = file;
    file = null;
    await toClose?.close().catch(fail);
  }

  const closed = run();
  return {
    write(bytes) {
      if (failed) return;
      waiting.push(bytes);
      bytesWaiting += bytes.length;
      writesWaiting += 1;
      somethingCame?.();
    },
    sync() {
      // Only one sync runs at a time: a disk that hangs would otherwise take every thread that file
      // work has.
      if (file === null || syncing) return;
      syncing = true;
      file
        .sync()
        .catch((error: unknown) => listener.notSynced(error))
        .finally(() => (syncing = false));
    },
    end() {
      ended = true;
      somethingCame?.();
    },
    bytesWaiting: () => bytesWaiting,
    closed,
  };
}
