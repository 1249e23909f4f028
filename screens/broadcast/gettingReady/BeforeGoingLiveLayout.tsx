/*
 * Arranges ready-made pieces of the screen in one of two ways, chosen by isNarrow. On a wide
 * screen the settings, sound and checks stand side by side, with the buttons at the foot of the
 * settings panel. On a narrow one the same pieces become tabs, the results of the checks move
 * above them, and the buttons go into a pinned foot. The only state is the selected tab.
 */
import { type ReactElement, type ReactNode, useState } from 'react';
import type { CaptureWarning } from '../../../protocol/captureProtocol.ts';
import { Mark, Tabs } from '../../kit/index.ts';
import { CaptureWarnings, warningsInWords } from '../checks/CaptureWarnings.tsx';
import type { ShownCheck } from '../checks/ChecksList.tsx';
import { Console } from '../console/Console.tsx';
import { Panel } from '../console/Panel.tsx';
import { beforeGoingLiveHeading, GETTING_READY_WORDS } from '../words/gettingReady.ts';
import type { GettingReady } from './gettingReady.ts';
import { PinnedFoot } from './PinnedFoot.tsx';

const WORDS = GETTING_READY_WORDS;

export type BeforeGoingLiveLayoutProps = {
  ready: GettingReady;
  isNarrow: boolean;
  checks: readonly ShownCheck[];
  warnings: readonly CaptureWarning[];
  startAgain: ReactNode;
  settings: ReactNode;
  sound: ReactNode;
  checksPart: ReactNode;
  buttons: ReactNode;
};

/** Three panels side by side. On a phone they are tabs, below all that needs a look. */
export function BeforeGoingLiveLayout(props: BeforeGoingLiveLayoutProps): ReactElement {
  // Only the settings are wrapped in a Panel here. On a wide screen sound and checksPart are
  // placed as they come, so the caller must give them their own frame there.
  const { ready, isNarrow, startAgain, settings, sound, checksPart, buttons } = props;
  // The tally is added only while the capture isn't answering. Otherwise the property is absent,
  // not undefined.
  const lamp = {
    says: ready.says,
    ...(!ready.isAnswering && { tally: 'not-heard' as const }),
  };
  return (
    <Console heading={beforeGoingLiveHeading(ready.meeting)} lamp={lamp}>
      {isNarrow ? (
        <>
          <InTabs {...props} />
          <PinnedFoot>
            {startAgain}
            {buttons}
          </PinnedFoot>
        </>
      ) : (
        <div className="panels">
          <Panel
            heading={WORDS.thisMeeting}
            foot={
              <>
                {startAgain}
                {buttons}
              </>
            }
          >
            {settings}
          </Panel>
          {sound}
          {checksPart}
        </div>
      )}
    </Console>
  );
}

function InTabs(props: BeforeGoingLiveLayoutProps): ReactElement {
  // Each pill joins the name and the word of a check. An empty word is filtered out first, so
  // 'Sound' and 'Good' give 'Sound Good', and 'Sound' alone has no space after it.
  const { checks, warnings, settings, sound, checksPart } = props;
  // Must be one of the tab ids below. The choice lives in this component, so it goes back to
  // 'meeting' if the screen turns wide and then narrow again.
  const [tab, setTab] = useState('meeting');
  // One check marked 'warning' is enough, as is one capture warning that has words. The pills are
  // hidden from screen readers, so the tab's title has to tell them.
  const needsALook =
    checks.some(({ mark }) => mark === 'warning') || warningsInWords(warnings).length > 0;
  return (
    <>
      <p className="pills" aria-hidden="true">
        {checks.map(({ name, mark, word }) => (
          <span key={name} className="pill" data-mark={mark}>
            {[name, word].filter(Boolean).join(' ')}
          </span>
        ))}
      </p>
      {warnings.length > 0 && (
        <div className="console__lines">
          <CaptureWarnings warnings={warnings} />
        </div>
      )}
      <Tabs
        label={WORDS.parts}
        selected={tab}
        onChange={setTab}
        keepsAll
        tabs={[
          { id: 'meeting', title: WORDS.thisMeeting, content: settings },
          { id: 'sound', title: WORDS.sound, content: sound },
          {
            id: 'checks',
            title: needsALook ? <NeedsALook title={WORDS.checks} /> : WORDS.checks,
            content: checksPart,
          },
        ]}
      />
    </>
  );
}

/**
 * The mark is for the eye and the hidden words are for screen readers, so the title carries the
 * same news for both.
 */
function NeedsALook({ title }: { title: string }): ReactElement {
  return (
    <>
      {title}
      <Mark mark="warning" />
      <span className="visually-hidden">{WORDS.needsALook}</span>
    </>
  );
}
