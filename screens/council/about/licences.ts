/** The open-source packages that are part of the application, with their licences. */
export type Licences = {
  packages: readonly {
    name: string;
    version: string;
    /** The licence's name in SPDX's list. */
    licence: string;
    /** Which of `texts` is the package's; null for a package without one. */
    text: number | null;
  }[];
  texts: readonly string[];
};

/** The build puts the list here, as JSON, once it knows which packages the screens use. */
const PUT_IN_BY_THE_BUILD = '%OPEN_SOURCE_LICENCES%';

export function licences(): Licences {
  // A development server has no build that would put the list in.
  if (PUT_IN_BY_THE_BUILD.startsWith('%')) return { packages: [], texts: [] };
  return JSON.parse(PUT_IN_BY_THE_BUILD) as Licences;
}
