/** The WebSocket to the relay, as the link uses it. */
import { LIVE_VORBELS_URL } from '../../../protocol/settings.ts';

export type RelaySocket = {
  send(message: string | Uint8Array<ArrayBuffer>): void;
  close(): void;
};

export type RelaySocketListener = { opened(): void; said(text: string): void; closed(): void };

/** Tells nothing before it has returned. */
export type OpenRelaySocket = (address: string, listener: RelaySocketListener) => RelaySocket;

export const openRelaySocket: OpenRelaySocket = (address, listener) => {
  const socket = new WebSocket(address);
  socket.addEventListener('open', () => listener.opened());
  socket.addEventListener('message', ({ data }) => {
    if (typeof data === 'string') listener.said(data);
  });
  // A failure closes it too.
  socket.addEventListener('close', () => listener.closed());
  return { send: (message) => socket.send(message), close: () => socket.close() };
};

/** Beside the build's own vorbels: only a browser, which has no other, speaks to it. */
export function captureRelayAddress(): string {
  const vorbels = new URL(LIVE_VORBELS_URL, window.location.href);
  const scheme = vorbels.protocol === 'https:' ? 'wss:' : 'ws:';
  return `${scheme}${vorbels.href.slice(vorbels.protocol.length).replace(/\/$/, '')}/capture`;
}
