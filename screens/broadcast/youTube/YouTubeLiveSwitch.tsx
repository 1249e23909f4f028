import { type ReactElement, useState } from 'react';
import { Reserved } from '../../kit/index.ts';
import { YouTubeLiveChoice, type YouTubeLiveChoiceProps } from './YouTubeLiveChoice.tsx';

export type YouTubeLiveSwitchProps = YouTubeLiveChoiceProps & {
  /** True once Go live can be pressed. From then on nothing may move. */
  isGoLiveOffered: boolean;
};

/** Shown if the council has YouTube. Room is kept for it until that is known. */
export function YouTubeLiveSwitch(props: YouTubeLiveSwitchProps): ReactElement | null {
  const { isGoLiveOffered, ...shown } = props;
  const { offered, hadNone } = props.choice;
  const [isRoomKept, setRoomKept] = useState(offered === null);
  const isNotNeeded = offered === null ? hadNone : !offered && !isGoLiveOffered;
  if (isRoomKept && isNotNeeded) setRoomKept(false);
  if (offered) return <YouTubeLiveChoice {...shown} />;
  if (!isRoomKept) return null;
  return (
    <Reserved>
      <YouTubeLiveChoice {...shown} isLocked />
    </Reserved>
  );
}
