/**
 * The sections of the desk, in the order of the menu. Each has one line here and a file of its own,
 * which is loaded when the section is first opened.
 */
import type { ComponentType } from 'react';
import { onDemand } from '../kit/onDemand.tsx';
import type { DeskSection, DeskSectionProps } from './deskSection.ts';

const DESK_SECTIONS: readonly DeskSection[] = [
  section('meetings', 'Meetings', () => import('./meetings/MeetingsDesk.tsx')),
  section('councillors', 'Councillors', () => import('./councillors/CouncillorsScreen.tsx')),
  section('statistics', 'Statistics', () => import('./statistics/StatisticsScreen.tsx')),
  {
    ...section('settings', 'Settings', () => import('./settings/SettingsScreen.tsx')),
    adminsOnly: true,
  },
];

export function deskSectionsFor(role: string): readonly DeskSection[] {
  return DESK_SECTIONS.filter(({ adminsOnly }) => !adminsOnly || role === 'admin');
}

/** The file's default export is the section's screen. */
function section(
  name: string,
  label: string,
  load: () => Promise<{ default: ComponentType<DeskSectionProps> }>,
): DeskSection {
  return { name, label, Screen: onDemand(label, async () => (await load()).default) };
}
