/**
 * Notices when the server has a newer build of the screens. It reads the page again now and then,
 * and compares its scripts with those that run here.
 */
import { every, type Timers } from '../../../tools/timers.ts';

const EVERY_MILLISECONDS = 300_000;
const WHEN_SEEN_AGAIN_AFTER_MILLISECONDS = 60_000;

export type PageUpdateWatchParts = {
  /** The addresses of the scripts that run here. */
  ours: readonly string[];
  /** The page's HTML as the server now has it, or null. */
  readThePage(): Promise<string | null>;
  whenSeen(listener: () => void): () => void;
  timers: Timers;
  now(): number;
  onNewer(): void;
};

/**
 * Gives the function that stops the watch. The watch stops by itself once it has found a newer
 * build.
 */
export function createPageUpdateWatch(parts: PageUpdateWatchParts): () => void {
  let hasStopped = false;
  let isReading = false;
  let lastReadAt = -Infinity;

  async function look(): Promise<void> {
    if (hasStopped || isReading) return;
    isReading = true;
    lastReadAt = parts.now();
    const theirs = moduleScriptsIn((await parts.readThePage().catch(() => null)) ?? '');
    isReading = false;
    if (hasStopped || theirs.length === 0 || isSameBuild(parts.ours, theirs)) return;
    stop();
    parts.onNewer();
  }

  const stopLooking = every(parts.timers, EVERY_MILLISECONDS, () => void look());
  const stopListening = parts.whenSeen(() => {
    if (parts.now() - lastReadAt >= WHEN_SEEN_AGAIN_AFTER_MILLISECONDS) void look();
  });
  function stop(): void {
    hasStopped = true;
    stopLooking();
    stopListening();
  }
  return stop;
}

const A_SCRIPT = /<script\b[^>]*>/gi;
const IS_A_MODULE = /\stype\s*=\s*(["'])module\1/i;
const SOURCE = /\ssrc\s*=\s*(["'])(.*?)\1/i;

export function moduleScriptsIn(page: string): string[] {
  const scripts = page.match(A_SCRIPT) ?? [];
  return scripts.flatMap((script) => {
    const [, , source] = (IS_A_MODULE.test(script) && SOURCE.exec(script)) || [];
    return source === undefined ? [] : [source];
  });
}

function isSameBuild(ours: readonly string[], theirs: readonly string[]): boolean {
  return ours.toSorted().join('\n') === theirs.toSorted().join('\n');
}
