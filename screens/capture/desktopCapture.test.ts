import { expect, test, vi } from 'vitest';
import type { DesktopCapture } from '../../protocol/bridge.ts';
import { NOT_CAPTURING } from '../../protocol/captureProtocol.ts';
import { whyThisBrowserCannotCapture } from './browserSupport.ts';
import {
  createDesktopCapture,
  desktopCaptureStatus,
  readDesktopRecording,
} from './desktopCapture.ts';

test('a refusal fails with its sentence', async () => {
  const connect = vi.fn(async () => ({ ok: false as const, message: 'Not now.' }));
  const capture = createDesktopCapture({ connect } as unknown as DesktopCapture);
  const to = { publishAddress: 'rtmps://one/two', publishUser: null, publishPassword: null };
  await expect(capture.connect(to)).rejects.toThrow('Not now.');
});

test('what an older process leaves out has a value all the same', () => {
  const { inputs: _inputs, ...older } = NOT_CAPTURING;
  expect(desktopCaptureStatus(older)).toEqual(NOT_CAPTURING);
  expect(readDesktopRecording({ id: 'one', released: 'true', meetingTitle: null })).toMatchObject({
    made: 'broadcast',
    released: false,
    meetingTitle: null,
    dueBecause: [],
  });
});

const WINDOWS = 'Mozilla/5.0 (Windows NT 10.0; Win64; x64)';

test.each([
  [`${WINDOWS} Chrome/130.0`, 0, null],
  [`${WINDOWS} Firefox/147.0`, 0, 'thisBrowser'],
  [`${WINDOWS} Firefox/148.0`, 0, null],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) Safari/605', 5, 'phoneOrTablet'],
  ['Mozilla/5.0 (Linux; Android 14) Chrome/130.0', 5, 'phoneOrTablet'],
])('%s with %i touch points', (userAgent, maxTouchPoints, why) => {
  const navigator = { userAgent, maxTouchPoints, mediaDevices: {} };
  const page = { isSecureContext: true, navigator, MediaRecorder: { isTypeSupported: () => true } };
  expect(whyThisBrowserCannotCapture(page)).toBe(why);
  const plain = { ...page, isSecureContext: false };
  expect(whyThisBrowserCannotCapture(plain)).toBe(why ?? 'thisBrowser');
});
