import type { ReactElement } from 'react';
import { Switch } from '../../kit/index.ts';
import type { MeetingSwitch as Switched } from '../controller/controllerState.ts';
import { MESSAGE_ASKING, MESSAGE_TELLING } from '../words/switches.ts';

export type MeetingSwitchProps = {
  name: string;
  line?: string;
  switched: Switched;
  /** Shown while nobody knows whether the switch is on. */
  notKnown: string;
  /** Shown when there is no other message. */
  note?: string | null;
  isLocked: boolean;
  onChange: (on: boolean) => void;
};

/** A switch for a setting at vorbels. The line below it says how the last change went. */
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
