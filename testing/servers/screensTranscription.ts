/** A practice transcription service that the screens' modules ask as they would in a window. */
import { onTestFinished, vi } from 'vitest';
import { exampleStore } from '../../practice/council/example.ts';
import { type Store, type Transcript, councilIn } from '../../practice/council/store.ts';
import type { ScriptedServer } from '../../practice/http/scriptedServer.ts';
import { linesSaid } from '../../practice/transcription/spokenLines.ts';
import { startTranscription } from '../../practice/transcription/transcription.ts';
import { SETTINGS } from '../../protocol/settings.ts';
import { TOKEN } from './screensVorbels.ts';

export const COUNCIL = 'ferncombe';
export const MEETING = 7;

export type ScreensTranscription = {
  service: ScriptedServer;
  store: Store;
  transcript: Transcript;
  sessionProblem: (failure: unknown) => void;
  /** What it was told. */
  problems: unknown[];
};

/** Starts the service with one transcript, of a minute in which three people speak. */
export async function startScreensTranscription(
  changed: Partial<Transcript> = {},
): Promise<ScreensTranscription> {
  const store = exampleStore();
  store.signedIn.set(TOKEN, { id: 1, council: COUNCIL });
  const transcript: Transcript = {
    startedAt: '2026-03-05T18:30:00.000Z',
    endedAt: '2026-03-05T18:31:00.000Z',
    speakerNames: { 0: 'Amara Osei' },
    lines: linesSaid(0, 60),
    visible: true,
    summary: { text: 'They chose a drawing.', version: 0, held: false },
    job: null,
    ...changed,
  };
  councilIn(store, COUNCIL).transcripts.set(MEETING, transcript);
  const service = await startTranscription(store);
  const askTheRealOne = fetch;
  const ask = (address: string, request: RequestInit) => {
    const asked = address.replace(SETTINGS.transcriptionUrl, `${service.address}/api`);
    return askTheRealOne(asked, request);
  };
  vi.stubGlobal('fetch', ask);
  onTestFinished(async () => {
    vi.unstubAllGlobals();
    await service.close();
  });
  const problems: unknown[] = [];
  const sessionProblem = (failure: unknown) => void problems.push(failure);
  return { service, store, transcript, sessionProblem, problems };
}
