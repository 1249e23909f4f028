/**
 * The system's proxy answer for a host, as a PAC file gives it: pieces separated by ";", each
 * "DIRECT" or a kind of proxy followed by its host and port, to be tried in that order.
 */

/** `proxy` is an HTTP proxy, which opens a tunnel when it is asked to CONNECT. */
export type Way = { kind: 'direct' } | { kind: 'proxy'; host: string; port: number };

export type WaysToAHost = {
  ways: Way[];
  /** The pieces of a kind that cannot be used here, in the answer's own words. */
  leftOut: string[];
};

const HTTP_PROXY_PORT = 80;
const PORT_LARGEST = 65_535;

/** An IPv6 address in brackets or a name, and perhaps a port. */
const HOST_AND_PORT = /^(?:\[([0-9a-f:.]+)\]|([a-z0-9._-]+))(?::(\d+))?$/i;

export function keyOf(host: string, port: number): string {
  return `${host.toLowerCase()}:${port}`;
}

/** A host and port as an address or a CONNECT writes them: an IPv6 address goes in brackets. */
export function hostAndPortInWords(host: string, port: number): string {
  return host.includes(':') ? `[${host}]:${port}` : `${host}:${port}`;
}

export function waysFrom(answer: string): WaysToAHost {
  const ways: Way[] = [];
  const leftOut: string[] = [];
  for (const piece of answer.split(';').map((text) => text.trim())) {
    if (piece === '') continue;
    const way = wayFrom(piece);
    if (way) ways.push(way);
    else leftOut.push(piece);
  }
  if (ways.length === 0 && leftOut.length === 0) ways.push({ kind: 'direct' });
  return { ways, leftOut };
}

function wayFrom(piece: string): Way | null {
  const [keyword = '', proxy, ...more] = piece.split(/\s+/);
  if (more.length > 0) return null;
  if (keyword.toUpperCase() === 'DIRECT') return proxy === undefined ? { kind: 'direct' } : null;
  if (keyword.toUpperCase() !== 'PROXY') return null;
  const [, address, name, portNamed] = HOST_AND_PORT.exec(proxy ?? '') ?? [];
  const host = address ?? name;
  const port = Number(portNamed ?? HTTP_PROXY_PORT);
  if (host === undefined || port < 1 || port > PORT_LARGEST) return null;
  return { kind: 'proxy', host, port };
}

/**
 * True when the host is reached without any proxy. The connection is then made exactly as if the
 * system had no proxy settings.
 */
export function goesStraight({ ways, leftOut }: WaysToAHost): boolean {
  return leftOut.length === 0 && ways.length > 0 && ways.every((way) => way.kind === 'direct');
}

export function wayInWords(way: Way): string {
  return way.kind === 'direct' ? 'straight' : `through the proxy ${way.host}:${way.port}`;
}
