/** The whole application, with a meeting on air when that is wanted, ended with the test. */
import { onTestFinished } from 'vitest';
import type { CaptureStatus } from '../../protocol/captureProtocol.ts';
import {
  startOndraval,
  type Ondraval,
  type OndravalSettings,
} from '../../testing/application/ondraval.ts';
import { getTheMeetingReady, signIn } from '../../testing/application/officer.ts';
import { startOndravalInACouncil } from '../../testing/application/ondravalInACouncil.ts';
import { until } from '../../testing/until.ts';
import { startServers } from '../capture/captureUnderTest.ts';

export async function startUnderTest(settings: OndravalSettings): Promise<Ondraval> {
  const ondraval = await startOndraval(settings);
  onTestFinished(ondraval.end);
  return ondraval;
}

/** Has an officer get a meeting ready, in a whole council. */
export async function getAMeetingReady() {
  const ondraval = await startOndravalInACouncil();
  onTestFinished(ondraval.end);
  const page = await ondraval.page();
  await signIn(page);
  await getTheMeetingReady(page);
  return { ondraval, page, ...ondraval.council };
}

export async function startOnAir() {
  const servers = await startServers();
  const { meeting } = servers;
  const ondraval = await startUnderTest({ vorbelsUrl: meeting.vorbelsAddress });
  await ondraval.says('the capture process is ready');
  await ondraval.ask((desktop, given) => desktop.capture.prepare(given), meeting);
  servers.startTheMeeting();
  await captureIs(ondraval, { phase: 'prepared', link: 'connected' });
  await ondraval.ask((desktop) => desktop.capture.goLive());
  await captureIs(ondraval, { phase: 'live' });
  return { servers, ondraval };
}

/** The capture's process id. */
export function captureIn(ondraval: Ondraval): number {
  const capture = ondraval.seen().processes.find(({ name }) => name === 'Ondraval capture');
  if (!capture?.processId) throw new Error('No capture process runs');
  return capture.processId;
}

/** Waits until the status that the screens get says so. */
export async function captureIs(
  ondraval: Ondraval,
  wanted: Partial<Pick<CaptureStatus, 'phase' | 'link'>>,
): Promise<void> {
  await until(JSON.stringify(wanted), async () => {
    const { status } = await ondraval.ask((desktop) => desktop.capture.status());
    return Object.entries(wanted).every(([name, value]) => status[name as 'phase'] === value);
  });
}
