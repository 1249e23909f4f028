/**
 * The state of something that a screen of the desk reads. Once it was read, it stays while it is
 * read again.
 */
export type ReadState<Value> =
  | { read: 'loading' }
  | { read: 'failed'; message: string }
  | { read: 'loaded'; value: Value };

export const LOADING = { read: 'loading' } as const;
