import { createContext, type ReactElement, type ReactNode, useContext } from 'react';
import { useNarrowScreen, useScreenLook } from '../../kit/index.ts';
import { ConsoleHead, type ConsoleHeadProps } from './ConsoleHead.tsx';
import { ArePanels } from './ConsolePart.tsx';
import { ConsoleParts, type ConsolePartsProps } from './ConsoleParts.tsx';
import { PinnedFoot } from './PinnedFoot.tsx';
import './console.css';

export type ConsoleProps = ConsoleHeadProps & {
  /** The panels, or a phone's tabs. */
  parts?: Omit<ConsolePartsProps, 'foot'>;
  /**
   * The buttons that begin or end the broadcast. They are below the first part, or at a phone's
   * lower edge.
   */
  foot?: ReactNode;
  /** Failures and other messages. They are below the parts, so that they move none of them. */
  told?: ReactNode;
  /** Replaces the parts. Without either, their room stays empty. */
  children?: ReactNode;
};

/**
 * Notices for the whole page. Lasting ones are above the parts, and ones that come and go are
 * below.
 */
export const ConsoleNotices = createContext<{ lasting: ReactNode; passing: ReactNode }>({
  lasting: null,
  passing: null,
});

/**
 * The layout of every broadcast screen: a dark head with the lamp, and below it parts that never
 * move. On a phone, messages and the most important buttons stay at the lower edge.
 */
export function Console(props: ConsoleProps): ReactElement {
  const { lamp, keepsItsHeight = false, alarm, figures, parts, foot, told, children } = props;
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
        stays={hasTabs || keepsItsHeight}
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
