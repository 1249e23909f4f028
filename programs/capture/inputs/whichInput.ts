/**
 * Which input a broadcast reads. No other input ever takes the place of the one chosen: sound from
 * a microphone that nobody picked is worse than a silence that the officer is warned of.
 */

const NOTHING_READ_BECAUSE = ['noInputChosen', 'inputUnplugged', 'nothingOffered'] as const;
export type NothingReadBecause = (typeof NOTHING_READ_BECAUSE)[number];

export type InputDecision =
  | {
      readonly read: string;
      /** Nothing was chosen, and this is the only input: it is kept as the choice. */
      readonly takenAsTheChoice: boolean;
      readonly why: string;
    }
  | { readonly read: null; readonly because: NothingReadBecause; readonly why: string };

/**
 * All inputs go by their names. `listedWhileItRuns` is given while a reader runs on the input being
 * read: it is left running while it is listed at all, even when a newer input's name has made its
 * own unable to choose it. No reader is ever started on such a name.
 */
export function whatIsRead(
  choice: string | null,
  offered: readonly string[],
  beingRead: string | null,
  listedWhileItRuns: readonly string[] | null = null,
): InputDecision {
  const isHeld = beingRead !== null && (listedWhileItRuns ?? offered).includes(beingRead);
  if (isHeld && (choice === null || choice === beingRead)) {
    const how = offered.includes(beingRead)
      ? 'is still offered'
      : 'its reader runs while it is still listed, though its name cannot choose it now';
    return reading(beingRead, `the input "${beingRead}" is read already, and ${how}`);
  }
  if (choice !== null) {
    const isChosen = `the input "${choice}" is the one chosen, and is`;
    return offered.includes(choice)
      ? reading(choice, `${isChosen} offered`)
      : nothing('inputUnplugged', `${isChosen} not offered: nothing is read until it is`);
  }
  const [only] = offered;
  if (only === undefined) {
    return nothing('nothingOffered', 'no input is chosen, and none is offered');
  }
  if (offered.length > 1) {
    return nothing(
      'noInputChosen',
      `no input is chosen, and ${offered.length} are offered: ` +
        'nothing is read until the officer chooses one',
    );
  }
  return {
    read: only,
    takenAsTheChoice: true,
    why: `no input is chosen, and "${only}" is the only one offered, so it is taken as the choice`,
  };
}

function reading(read: string, why: string): InputDecision {
  return { read, takenAsTheChoice: false, why };
}

function nothing(because: NothingReadBecause, why: string): InputDecision {
  return { read: null, because, why };
}
