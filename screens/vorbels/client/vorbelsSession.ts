/** vorbels as one session asks it: that of the person signed in, or that of the tab in Teams. */

export type VorbelsSession = {
  /** The council's short name. */
  council: string;
  /** Asked at the moment of sending. Fails as a session that is over when nobody is signed in. */
  token(): Promise<string>;
};

type Call = (session: VorbelsSession, ...given: never[]) => Promise<unknown>;

/** The same calls, without the session that they go with. */
export type CallsOf<Calls> = {
  [Name in keyof Calls]: Calls[Name] extends (
    session: VorbelsSession,
    ...given: infer Given
  ) => infer Answer
    ? (...given: Given) => Answer
    : never;
};

export function vorbelsFor<Calls extends Record<string, Call>>(
  session: VorbelsSession,
  calls: Calls,
): CallsOf<Calls> {
  const bound = Object.entries(calls).map(([name, call]) => [name, call.bind(null, session)]);
  return Object.fromEntries(bound) as CallsOf<Calls>;
}
