/** The officer's decisions about this device's recordings. Each call gives whether it was done. */
import type { MeetingChosen, WhoDecided } from '../../../../protocol/finishProtocol.ts';
import type { DeviceCapture } from '../../../capture/deviceCapture.ts';
import type { Controller } from '../controller.ts';
import { chooseTheMeetingOf } from '../known/afterThePanel.ts';
import { readTheRecordings } from './recordingsHere.ts';

export function sendItAnyway(controller: Controller, recording: string): Promise<boolean> {
  return answer(controller, (capture, by) => capture.release(recording, by));
}

export async function takeItOff(controller: Controller, recording: string): Promise<boolean> {
  const isDone = await answer(controller, (capture, by) => capture.setAside(recording, by));
  if (isDone) endChoosingFor(controller, recording);
  return isDone;
}

export async function itsMeetingIs(
  controller: Controller,
  recording: string,
  meeting: MeetingChosen,
  release: boolean,
): Promise<boolean> {
  const isDone = await answer(controller, (capture, by) =>
    capture.chooseMeeting(recording, meeting, by, release),
  );
  if (isDone) endChoosingFor(controller, recording);
  return isDone;
}

export function itsThisCouncils(controller: Controller, recording: string): Promise<boolean> {
  const { council } = controller.parts;
  return answer(controller, (capture, by) => capture.chooseCouncil(recording, council, by));
}

async function answer(
  controller: Controller,
  ask: (capture: DeviceCapture, by: WhoDecided) => Promise<void>,
): Promise<boolean> {
  const { known, parts } = controller;
  const { person } = known.given;
  if (parts.capture === null || person === null) return false;
  try {
    await ask(parts.capture, { person: person.person, name: person.name });
  } catch {
    return false;
  }
  void readTheRecordings(controller);
  return true;
}

function endChoosingFor(controller: Controller, recording: string): void {
  const { panel } = controller.known.after;
  if (panel?.shows !== 'recordings' || panel.choosingFor !== recording) return;
  chooseTheMeetingOf(controller.known.after, null);
  controller.changed();
}
