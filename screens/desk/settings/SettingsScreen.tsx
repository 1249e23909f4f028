/*
 * Puts the YouTube channel and the people of the council on one screen as two panels, and hands
 * both the same `onCheckSession`, so that either can ask for the session to be checked.
 */
import type { ReactElement } from 'react';
import { BackAskingFirst, Screen } from '../../kit/index.ts';
import type { DeskSectionProps } from '../deskSection.ts';
import { PeoplePanel } from '../people/PeoplePanel.tsx';
import { YouTubePanel } from './YouTubePanel.tsx';

/** The settings that only the council's Admins may change. */
export default function SettingsScreen(props: DeskSectionProps): ReactElement {
  const { details, onBack, onCheckSession } = props;
  return (
    <Screen title="Settings" footer={<BackAskingFirst onBack={onBack} />}>
      <div className="parts">
        <YouTubePanel onCheckSession={onCheckSession} />
        <PeoplePanel details={details} onCheckSession={onCheckSession} />
      </div>
    </Screen>
  );
}
