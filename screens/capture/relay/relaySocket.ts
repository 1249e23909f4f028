/** The relay link's WebSocket. */
import { LIVE_VORBELS_URL } from '../../../protocol/settings.ts';

export type RelaySocket = {
  send(message: string | Uint8Array<ArrayBuffer>): void;
  close(): void;
};

export type RelaySocketListener = { opened(): void; said(text: string): void; closed(): void };

/** The listener must not be called before this has returned. */
export type OpenRelaySocket = (address: string, listener: RelaySocketListener) => RelaySocket;

export const openRelaySocket: OpenRelaySocket = (address, listener) => {
  const socket = new WebSocket(address);
  socket.addEventListener('open', () => listener.opened());
  socket.addEventListener('message', ({ data }) => {
    if (typeof data === 'string') listener.said(data);
  });
  // A failed connection is closed too, so this covers both.
  socket.addEventListener('close', () => listener.closed());
  return { send: (message) => socket.send(message), close: () => socket.close() };
};

/**
 * The relay is found beside the vorbels that the build names. Only browsers use it, and they can't
 * be set to another vorbels.
 */
export function captureRelayAddress(): string {
  const vorbels = new URL(LIVE_VORBELS_URL, window.location.href);
  const scheme = vorbels.protocol === 'https:' ? 'wss:' : 'ws:';
  return `${scheme}${vorbels.href.slice(vorbels.protocol.length).replace(/\/$/, '')}/capture`;
}
