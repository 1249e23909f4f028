import { createContext, type ReactElement, type ReactNode, useContext } from 'react';
import { useNarrowScreen, useScreenLook } from '../../kit/index.ts';
import { ConsoleHead, type ConsoleHeadProps } from './ConsoleHead.tsx';
import { ArePanels } from './ConsolePart.tsx';
import { ConsoleParts, type ConsolePartsProps } from './ConsoleParts.tsx';
import { PinnedFoot } from './PinnedFoot.tsx';
import './console.css';

export type ConsoleProps = ConsoleHeadProps & {
  /** What there is to do and to see. */
  parts?: Omit<ConsolePartsProps, 'foot'>;
  /** The buttons that begin or end the broadcast: below the first part, and at a phone's lower edge. */
  foot?: ReactNode;
  /** Why a press failed, and what else is told meanwhile: below the parts, where it moves none of them. */
  told?: ReactNode;
  /** In the place of parts. Without either, their room is kept. */
  children?: ReactNode;
};

/** Notices of the whole page: what stays as it is stands above the parts, what comes and goes below. */
export const ConsoleNotices = createContext<{ lasting: ReactNode; passing: ReactNode }>({
  lasting: null,
  passing: null,
});

/**
 * The screen of a broadcast, arranged once for all of them: a dark head with the lamp, and below it parts
 * that never move. On a phone, what is told and the buttons that matter most stay at its lower edge.
 */
export function Console(props: ConsoleProps): ReactElement {
  const { lamp, alarm, figures, parts, foot, told, children } = props;
  const { lasting, passing } = useContext(ConsoleNotices);
  const isNarrow = useNarrowScreen();
  const hasTabs = isNarrow && parts?.tabsOf !== undefined;
  const isPinned = isNarrow && Boolean(foot);
  useScreenLook(['console', lamp?.tally].filter(Boolean).join(' '));
  return (
    <div className="console" data-pinned={isPinned || undefined}>
      <ConsoleHead
        {...props}
        alarm={!isPinned && alarm}
        figures={!isNarrow && figures}
        stays={hasTabs || lamp?.tally !== undefined}
      />
      {lasting}
      <ArePanels value={!hasTabs}>
        {parts && <ConsoleParts {...parts} foot={!isPinned && foot} />}
        {children ?? (!parts && <div className="panels" />)}
      </ArePanels>
      {isPinned && (
        <PinnedFoot>
          {alarm}
          {told}
          {foot}
        </PinnedFoot>
      )}
      <div className="console__told">
        {passing}
        {!isPinned && told}
      </div>
    </div>
  );
}
