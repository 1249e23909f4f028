/** Reads whatever was thrown, which need not be an Error. */

export function messageOf(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  // A host of several addresses fails with an error for each, and no message of its own.
  if (error.message === '' && error instanceof AggregateError) {
    return error.errors.map(messageOf).join('; ');
  }
  return error.message;
}

/** The system's word for a failure (ENOENT, ENOSPC), or null for any other failure. */
export function codeOf(error: unknown): string | null {
  const code = error instanceof Error && 'code' in error ? error.code : null;
  return typeof code === 'string' ? code : null;
}

/** Where a failure that nobody expected came from, or only its message when it doesn't say. */
export function traceOf(error: unknown): string {
  return (error instanceof Error && error.stack) || messageOf(error);
}
