/**
 * How a change is saved to what several people change, over a line that loses answers.
 *
 * Before it is sent, what it changes is read. What this person left alone then goes as it is now, and not
 * as it was when the page was read; and where somebody else has changed the same, nothing is sent until
 * this person has been shown that. Where the answer is lost, it is read again: what was done has not
 * failed, and isn't done twice. What a screen reads besides goes through `createLatestAnswer`, so that
 * an answer which was overtaken changes nothing.
 */
import { isAnswerLost, VorbelsError } from '../../vorbels/client/vorbelsError.ts';

export type SharedChange<Key, Value> = {
  /** What this person was shown, part by part. */
  seen: ReadonlyMap<Key, Value>;
  /** What they have made of it. */
  wanted: ReadonlyMap<Key, Value>;
  read(): Promise<ReadonlyMap<Key, Value>>;
  send(whole: ReadonlyMap<Key, Value>): Promise<unknown>;
  isTheSame?(one: Value, other: Value): boolean;
};

export type SavedByMany<Key, Value> = {
  /** As it is there now. */
  now: ReadonlyMap<Key, Value>;
  /** The same with all that this person has changed. */
  whole: ReadonlyMap<Key, Value>;
  /** Where there are any, nothing was sent. */
  changedByBoth: readonly Key[];
};

export async function saveAmongMany<Key, Value>(
  change: SharedChange<Key, Value>,
): Promise<SavedByMany<Key, Value>> {
  const { seen, wanted, read, send, isTheSame = Object.is } = change;
  const areTheSame = (one: ReadonlyMap<Key, Value>, other: ReadonlyMap<Key, Value>, key: Key) => {
    const [first, second] = [one.get(key), other.get(key)];
    return first === undefined || second === undefined
      ? first === second
      : isTheSame(first, second);
  };
  const changed = [...new Set([...seen.keys(), ...wanted.keys()])].filter(
    (key) => !areTheSame(seen, wanted, key),
  );
  const missingIn = (now: ReadonlyMap<Key, Value>) =>
    changed.filter((key) => !areTheSame(wanted, now, key));

  const now = await read();
  const missing = missingIn(now);
  const changedByBoth = missing.filter((key) => !areTheSame(seen, now, key));
  const whole = new Map(now);
  for (const key of missing) {
    const value = wanted.get(key);
    if (value === undefined) whole.delete(key);
    else whole.set(key, value);
  }
  // None is missing where somebody else did the same, or an earlier press whose answer was lost.
  if (missing.length === 0 || changedByBoth.length > 0) return { now, whole, changedByBoth };
  await orWasItDone(send(whole), async () => missingIn(await read()).length === 0);
  return { now: whole, whole, changedByBoth };
}

/**
 * Gives what the server answers to a change. Where its answer was lost, `wasDone` looks: what was done
 * all the same has not failed, and there is no answer.
 */
export async function orWasItDone<Answer>(
  change: Promise<Answer>,
  wasDone: () => Promise<boolean>,
): Promise<Answer | null> {
  try {
    return await change;
  } catch (failure) {
    if (isAnswerLost(failure) && (await wasDone().catch(() => false))) return null;
    throw failure;
  }
}

/** For what would be done twice, and must not: whoever asked for it first, and lost the answer. */
export async function doOnce(
  change: () => Promise<unknown>,
  wasDone: () => Promise<boolean>,
): Promise<void> {
  if (!(await wasDone())) await orWasItDone(change(), wasDone);
}

const CONFLICT = 409;

/** Both changed the same, so nothing was sent. */
export class ChangedByBoth extends VorbelsError {
  override readonly name = 'ChangedByBoth';

  constructor(message: string) {
    super(CONFLICT, message);
  }
}

/** For what was typed, which may be saved again once the sentences that say how it is now are read. */
export function changedByBothText(...howItIsNow: readonly string[]): string {
  return [
    'Someone else has changed this too, so nothing is saved yet.',
    ...howItIsNow,
    'What is not saved is still here: save again to use it instead.',
  ].join(' ');
}
