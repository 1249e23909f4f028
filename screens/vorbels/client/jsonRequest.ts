/**
 * Sends JSON to one of the maker's servers and reads its answer. Nothing is kept in the browser's
 * cache.
 */

export type JsonRequest = {
  method: 'GET' | 'POST' | 'PUT' | 'PATCH';
  token?: string | null;
  body?: Readonly<Record<string, unknown>>;
};

/** `json` is null when the answer is not JSON, or is not served as such. */
export type JsonAnswer = { ok: boolean; status: number; json: unknown };

/** Fails when no answer comes before the signal ends the request. */
export async function requestJson(
  address: string,
  { method, token, body }: JsonRequest,
  signal: AbortSignal,
): Promise<JsonAnswer> {
  const headers = new Headers({ Accept: 'application/json' });
  if (token) headers.set('Authorization', `Bearer ${token}`);
  if (body) headers.set('Content-Type', 'application/json');
  const response = await fetch(address, {
    method,
    headers,
    body: body ? JSON.stringify(body) : null,
    cache: 'no-store',
    signal,
  });
  return { ok: response.ok, status: response.status, json: await readTheJson(response) };
}

async function readTheJson(response: Response): Promise<unknown> {
  if (!response.headers.get('Content-Type')?.includes('application/json')) return null;
  const text = await response.text();
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
