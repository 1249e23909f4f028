/** What the controller is told by the shell, and by the broadcast from another system. */
import type { WindowMeeting } from '../../../vorbels/meetings/windowMeeting.ts';
import type { GivenByTheShell } from '../controllerParts.ts';

type WrittenOfAnotherSystem = {
  /** True while the other system has the broadcast. */
  holds: boolean;
  /** The meeting whose sound comes from the other system. */
  meeting: WindowMeeting | null;
};

type Written = {
  /**
   * True once the person has signed out or chosen another council. Later answers are then ignored.
   */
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
  // Later failures must not have the next person's session checked.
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
