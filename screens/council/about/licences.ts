/** The open-source packages that ship, with their licences. */
export type Licences = {
  packages: readonly {
    name: string;
    version: string;
    /** As SPDX names it. */
    licence: string;
    /** Which of the texts is its own; null for a package that ships none. */
    text: number | null;
  }[];
  texts: readonly string[];
};

/** The build writes the list here, as JSON, once it knows which packages the screens really hold. */
const PUT_IN_BY_THE_BUILD = '%OPEN_SOURCE_LICENCES%';

export function licences(): Licences {
  // A development server builds nothing.
  if (PUT_IN_BY_THE_BUILD.startsWith('%')) return { packages: [], texts: [] };
  return JSON.parse(PUT_IN_BY_THE_BUILD) as Licences;
}
