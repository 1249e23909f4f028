/**
 * The tablet's own capture, as its app offers it to the page. Each call takes one record or
 * nothing. Its answers and events are checked where they are used: the app can be older or newer
 * than the page.
 */
import type { CallName } from '../../protocol/calls.ts';

export type CapturePlugin = Readonly<
  Record<CapturePluginCall, (given?: Readonly<Record<string, unknown>>) => Promise<unknown>>
> & {
  addListener(
    event: 'status' | 'level' | 'recordings' | 'stopAsked',
    listener: (told: unknown) => void,
  ): Promise<{ remove(): Promise<void> }>;
};

export type CapturePluginCall = CallName | 'networkTest' | 'screenReaderOn';
