/** What is told of a reader that failed: to the log, and to whoever decides when it starts again. */
export type ReaderFailure = {
  readonly why: string;
  /** Its last error-stream lines; none when it could not be started. */
  readonly linesSaid: readonly string[];
  /** Failures in a row, this one included. */
  readonly inARow: number;
  /** The next reader may be asked for at once, without `retryWaitIsOver` being told. */
  readonly retryWaitIsOver: boolean;
  readonly logLines: readonly string[];
};
