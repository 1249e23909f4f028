/**
 * Saves changes to things that several people change, over a connection that can lose answers.
 *
 * Before a change is sent, the newest state is read. What this person left alone is then sent as it
 * is now, and not as it was when the page was read. If somebody else has changed the same part,
 * nothing is sent until this person has been shown that. If the answer is lost, the state is read
 * again: a change that was made has not failed, and isn't made twice. Other reads of a screen go
 * through `createLatestAnswer`, so that an overtaken answer changes nothing.
 */
import { isAnswerLost, VorbelsError } from '../../vorbels/client/vorbelsError.ts';

export type SharedChange<Key, Value> = {
  /** What this person was shown, by its parts. */
  seen: ReadonlyMap<Key, Value>;
  /** What this person wants it to be. */
  wanted: ReadonlyMap<Key, Value>;
  read(): Promise<ReadonlyMap<Key, Value>>;
  send(whole: ReadonlyMap<Key, Value>): Promise<unknown>;
  isTheSame?(one: Value, other: Value): boolean;
};

export type SavedByMany<Key, Value> = {
  /** The state as it is now. */
  now: ReadonlyMap<Key, Value>;
  /** The same state with all of this person's changes. */
  whole: ReadonlyMap<Key, Value>;
  /** The parts that both have changed. If there are any, nothing was sent. */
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
  // Nothing is missing when somebody else made the same change, or an earlier press did whose
  // answer was lost.
  if (missing.length === 0 || changedByBoth.length > 0) return { now, whole, changedByBoth };
  await orWasItDone(send(whole), async () => missingIn(await read()).length === 0);
  return { now: whole, whole, changedByBoth };
}

/**
 * Gives the server's answer to a change. If the answer was lost, `wasDone` looks whether the change
 * was made. If so, this gives null and doesn't fail.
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

/**
 * Makes a change that must not be made twice, as when a first press was carried out but its answer
 * lost.
 */
export async function doOnce(
  change: () => Promise<unknown>,
  wasDone: () => Promise<boolean>,
): Promise<void> {
  if (!(await wasDone())) await orWasItDone(change(), wasDone);
}

const CONFLICT = 409;

/** Two people changed the same, so nothing was sent. */
export class ChangedByBoth extends VorbelsError {
  override readonly name = 'ChangedByBoth';

  constructor(message: string) {
    super(CONFLICT, message);
  }
}

/** The message for typed text, which may be saved again once people have read how it is now. */
export function changedByBothText(...howItIsNow: readonly string[]): string {
  return [
    'Someone else has changed this too, so nothing is saved yet.',
    ...howItIsNow,
    'What is not saved is still here: save again to use it instead.',
  ].join(' ');
}
