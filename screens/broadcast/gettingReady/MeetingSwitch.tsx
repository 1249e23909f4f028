import type { ReactElement } from 'react';
import { Switch } from '../../kit/index.ts';
import type { MeetingSwitch as Switched } from '../controller/controllerState.ts';
import { MESSAGE_ASKING, MESSAGE_TELLING } from '../words/switches.ts';

export type MeetingSwitchProps = {
  name: string;
  line?: string;
  switched: Switched;
  /** What is said while nobody knows whether it is on. */
  notKnown: string;
  /** Said once there is nothing else to say. */
  note?: string | null;
  isLocked: boolean;
  onChange: (on: boolean) => void;
};

/** A setting that vorbels holds: what became of a change is always said below it. */
export function MeetingSwitch(props: MeetingSwitchProps): ReactElement {
  const { name, line, switched, isLocked, onChange } = props;
  const { on, changing, problem, answerLost } = switched;
  return (
    <Switch
      label={name}
      description={line}
      isSelected={on === true}
      onChange={onChange}
      isReadOnly={changing || on === null || isLocked}
      status={statusOf(props)}
      hasFailed={!changing && (problem !== null || answerLost)}
    />
  );
}

function statusOf({ switched, notKnown, note = null }: MeetingSwitchProps): string | null {
  const { on, changing, asking, problem, answerLost } = switched;
  if (changing) return MESSAGE_TELLING;
  if (asking && !answerLost) return MESSAGE_ASKING;
  return problem ?? (on === null ? notKnown : note);
}

/** Changes with all that a switch shows. */
export function switchKey({ on, changing, asking, problem, answerLost }: Switched): string {
  return [on, changing, asking, problem, answerLost].join();
}
