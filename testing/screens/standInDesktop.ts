/**
 * The desktop's bridge, played inside the page: for pictures and tests of the screens of a broadcast,
 * whose capture is then in whatever state is wanted:
 *
 *     await tellTheStandIn(page, 'status', { phase: 'live', onAir: 'onAir' });
 *     await callsOfTheStandIn(page);                     // [['prepare', { council: … }], …]
 */
import type { Page } from 'playwright-core';
import type { CaptureLevel, CaptureStatus } from '../../protocol/captureProtocol.ts';
import type { Recording } from '../../protocol/finishProtocol.ts';

export type StandIn = {
  /** Changes these fields of the status, and tells it. */
  status(changed: Partial<CaptureStatus>): void;
  level(level: CaptureLevel): void;
  recordings(recordings: readonly Recording[]): void;
  askToStop(): void;
  /** What a call answers from now on, in place of {ok: true}. */
  answer(call: string, answer: unknown): void;
};

export async function tellTheStandIn<Name extends keyof StandIn>(
  page: Page,
  name: Name,
  ...given: Parameters<StandIn[Name]>
): Promise<void> {
  await page.evaluate(`standIn.${name}(...${JSON.stringify(given)})`);
}

/** Gives each call's name and arguments, the oldest first. */
export function callsOfTheStandIn(page: Page): Promise<unknown[][]> {
  return page.evaluate('standIn.calls');
}

export type StandInSettings = {
  vorbelsUrl: string;
  token: string | null;
  platform: 'mac' | 'windows' | null;
  idle: CaptureStatus;
  status: Partial<CaptureStatus>;
  recordings: readonly Recording[];
};

/** This function is sent to the page as text, so it uses nothing from outside. */
export function playTheDesktop(settings: StandInSettings): void {
  let status: CaptureStatus = { ...settings.idle, ...settings.status };
  let recordings = settings.recordings;
  let token = settings.token;
  const listeners = new Map<string, Set<(value: unknown) => void>>();
  const calls: unknown[][] = [];
  const answers: Record<string, unknown> = {};

  const tell = (push: string, value?: unknown) => {
    for (const listener of listeners.get(push) ?? []) listener(value);
  };
  const listen = (push: string) => (listener: (value: unknown) => void) => {
    const own = (value: unknown) => listener(value);
    const all = listeners.get(push) ?? new Set();
    listeners.set(push, all.add(own));
    return () => all.delete(own);
  };
  const operations: Record<string, unknown> = {
    status: async () => ({ status, ageMilliseconds: 0 }),
    recordings: async () => ({ ok: true, recordings }),
    logToSupport: async () => ({ ok: true, owedSince: 0, sentAt: 0 }),
    importRecording: async () => ({ ok: true, recording: null, refused: null }),
    checkTheNetwork: async () => ({ ok: true, results: [] }),
  };
  const capture = new Proxy(
    {},
    {
      get(_target, name: string) {
        if (name.startsWith('on')) return listen(name);
        return async (...given: unknown[]) => {
          calls.push([name, ...given]);
          if (name in answers) return answers[name];
          const operation = operations[name] as (() => Promise<unknown>) | undefined;
          return operation ? operation() : { ok: true };
        };
      },
    },
  );
  // The real capture tells its status every second too.
  setInterval(() => tell('onStatus', status), 1000);

  const page = globalThis as unknown as Record<string, unknown>;
  page['ondravalDesktop'] = {
    platform: settings.platform,
    device: settings.platform === 'mac' ? 'FBC-CHAMBER-02 (Mac)' : 'FBC-CHAMBER-02 (Windows)',
    vorbelsUrl: settings.vorbelsUrl,
    storePackage: false,
    readSessionToken: async () => token,
    keepSessionToken: async (kept: string) => void (token = kept),
    forgetSessionToken: async () => void (token = null),
    listenForMicrosoft: async () => 'http://localhost:1/microsoft',
    askMicrosoft: () => new Promise(() => {}),
    cancelMicrosoft: async () => {},
    postToMicrosoft: async () => ({ status: 400, body: '' }),
    screenReaderOn: async () => false,
    capture,
  };
  const standIn: StandIn & { calls: unknown[][] } = {
    calls,
    answer: (call, answer) => void (answers[call] = answer),
    status(changed: Partial<CaptureStatus>) {
      status = { ...status, ...changed };
      tell('onStatus', status);
    },
    level: (level: CaptureLevel) => tell('onLevel', level),
    recordings(changed: readonly Recording[]) {
      recordings = changed;
      tell('onRecordingsChanged');
    },
    askToStop: () => tell('onStopAsked'),
  };
  page['standIn'] = standIn;
}
