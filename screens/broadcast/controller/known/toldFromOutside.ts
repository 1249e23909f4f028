/** What the shell and the broadcast of another system tell the controller. */
import type { WindowMeeting } from '../../../vorbels/meetings/windowMeeting.ts';
import type { GivenByTheShell } from '../controllerParts.ts';

type WrittenOfAnotherSystem = {
  /** The meeting's sound comes from there, and it holds the broadcast. */
  holds: boolean;
  /** The meeting whose sound comes from there. */
  meeting: WindowMeeting | null;
};

type Written = {
  /** The person signed out or chose another council: no later answer counts. */
  ended: boolean;
  given: GivenByTheShell;
  readonly anotherSystem: Readonly<WrittenOfAnotherSystem>;
};

export type ToldFromOutside = Readonly<Written>;

export function toldAtFirst(given: GivenByTheShell): ToldFromOutside {
  return { ended: false, given, anotherSystem: { holds: false, meeting: null } };
}

export function takeWhatIsGiven(told: Written, given: GivenByTheShell): void {
  told.given = given;
}

export function endForThisPerson(told: Written): void {
  told.ended = true;
  // What fails for this person from now on says nothing of the next.
  told.given = { ...told.given, checkSession: () => {} };
}

export function anotherSystemHolds(anotherSystem: WrittenOfAnotherSystem, isSo: boolean): void {
  anotherSystem.holds = isSo;
}

export function anotherSystemHas(
  anotherSystem: WrittenOfAnotherSystem,
  meeting: WindowMeeting | null,
): void {
  anotherSystem.meeting = meeting;
}
