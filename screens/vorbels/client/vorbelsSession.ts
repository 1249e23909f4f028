/** Whose requests to vorbels these are: the signed-in person's, or those of the tab in Teams. */

export type VorbelsSession = {
  /** The council's short name. */
  council: string;
  /** Read at the moment of sending. Fails like an ended session when nobody is signed in. */
  token(): Promise<string>;
};

/**
 * The functions of a record that take a session, as they look once the session is filled in.
 * Everything else in the record is left out.
 */
export type CallsOf<Calls> = {
  [Name in keyof Calls as Calls[Name] extends Call ? Name : never]: Calls[Name] extends (
    session: VorbelsSession,
    ...given: infer Given
  ) => infer Answer
    ? (...given: Given) => Answer
    : never;
};

type Call = (session: VorbelsSession, ...given: never[]) => Promise<unknown>;

/** Fills the session in, so that callers needn't pass it to each function. */
export function vorbelsFor<Calls extends object>(
  session: VorbelsSession,
  calls: Calls,
): CallsOf<Calls> {
  const bound = Object.entries(calls).flatMap(([name, call]: [string, unknown]) =>
    typeof call === 'function' ? [[name, call.bind(null, session) as unknown]] : [],
  );
  return Object.fromEntries(bound) as CallsOf<Calls>;
}
