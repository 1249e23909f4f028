import type { Licences } from './licenceData.ts';

/** The build writes the list here, as JSON, once it knows which packages the screens really hold. */
const PUT_IN_BY_THE_BUILD = '%OPEN_SOURCE_LICENCES%';

export function licences(): Licences {
  // A development server builds nothing.
  if (PUT_IN_BY_THE_BUILD.startsWith('%')) return { packages: [], texts: [] };
  return JSON.parse(PUT_IN_BY_THE_BUILD) as Licences;
}
