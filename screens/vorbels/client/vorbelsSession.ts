/** vorbels as one session asks it: that of the person signed in, or that of the tab in Teams. */

export type VorbelsSession = {
  /** The council's short name. */
  council: string;
  /** Asked at the moment of sending. Fails as a session that is over when nobody is signed in. */
  token(): Promise<string>;
};

/** A record of calls, as they are put once the session is known. What else it holds is left out. */
export type CallsOf<Calls> = {
  [Name in keyof Calls as Calls[Name] extends Call ? Name : never]: Calls[Name] extends (
    session: VorbelsSession,
    ...given: infer Given
  ) => infer Answer
    ? (...given: Given) => Answer
    : never;
};

type Call = (session: VorbelsSession, ...given: never[]) => Promise<unknown>;

/** vorbels's calls, or a module's of them, for one session. */
export function vorbelsFor<Calls extends object>(
  session: VorbelsSession,
  calls: Calls,
): CallsOf<Calls> {
  const bound = Object.entries(calls).flatMap(([name, call]: [string, unknown]) =>
    typeof call === 'function' ? [[name, call.bind(null, session) as unknown]] : [],
  );
  return Object.fromEntries(bound) as CallsOf<Calls>;
}
