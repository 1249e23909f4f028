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
