import { type ReactElement, type ReactNode, useState } from 'react';
import { Mark, Tabs, useNarrowScreen } from '../../kit/index.ts';
import { Panel } from '../console/Panel.tsx';
import { TabMeter } from '../sound/TabMeter.tsx';
import { AGENDA_WORDS } from '../words/agenda.ts';
import { ON_AIR_WORDS } from '../words/onAir.ts';

export type OnAirPanelsProps = {
  /** What never moves of the controls. None on a phone, where all of them scroll. */
  controlsTop: ReactNode;
  controls: ReactNode;
  agenda: ReactNode;
  /** Null when it comes from another system. */
  sound: ReactNode;
  needsALook: boolean;
  /** It stands among the controls, which then come forward. */
  isStopQuestionOpen: boolean;
};

const CONTROLS = 'controls';

/** The parts of a meeting on air: side by side, and on a phone in tabs. */
export function OnAirPanels(props: OnAirPanelsProps): ReactElement {
  const { controlsTop, controls, agenda, sound, needsALook, isStopQuestionOpen } = props;
  const [tab, setTab] = useState(CONTROLS);
  const [wasOpen, setWasOpen] = useState(isStopQuestionOpen);
  if (wasOpen !== isStopQuestionOpen) {
    setWasOpen(isStopQuestionOpen);
    if (isStopQuestionOpen) setTab(CONTROLS);
  }

  if (!useNarrowScreen()) {
    return (
      <div className="panels">
        <Panel heading={ON_AIR_WORDS.controls} top={controlsTop}>
          {controls}
        </Panel>
        {sound}
        {agenda}
      </div>
    );
  }
  const controlsTitle = (
    <>
      {ON_AIR_WORDS.controls}
      {needsALook && (
        <>
          <Mark mark="warning" />
          <span className="visually-hidden">{ON_AIR_WORDS.needsALook}</span>
        </>
      )}
    </>
  );
  const soundTitle = (
    <>
      {ON_AIR_WORDS.sound} <TabMeter />
    </>
  );
  const everyControl = (
    <>
      <h3 className="visually-hidden">{ON_AIR_WORDS.controls}</h3>
      {controls}
    </>
  );
  const tabs = [
    { id: CONTROLS, title: controlsTitle, content: everyControl },
    { id: 'agenda', title: AGENDA_WORDS.heading, content: agenda },
    ...(sound ? [{ id: 'sound', title: soundTitle, content: sound }] : []),
  ];
  return <Tabs label={ON_AIR_WORDS.parts} tabs={tabs} selected={tab} onChange={setTab} keepsAll />;
}
