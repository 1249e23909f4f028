import type { ReactElement } from 'react';

/** The icons of the pages in the rail, drawn with lines in a square of 24. Some pages have none. */
export const PAGE_ICONS: Readonly<Partial<Record<string, ReactElement>>> = {
  home: (
    <>
      <path d="M4 11 12 4l8 7v8.5H4z" />
    </>
  ),
  broadcast: (
    <>
      <circle cx="12" cy="12" r="2" fill="currentColor" />{' '}
      <path d="M7.5 7.2a6.8 6.8 0 0 0 0 9.6M16.5 7.2a6.8 6.8 0 0 1 0 9.6" />
    </>
  ),
  meetings: (
    <>
      <path d="M4 6h16v14H4zM4 10.5h16M8 3.5V6M16 3.5V6" />
    </>
  ),
  councillors: (
    <>
      <circle cx="12" cy="8" r="3.75" /> <path d="M4.5 20c.4-4 3.3-6 7.5-6s7.1 2 7.5 6z" />
    </>
  ),
  statistics: (
    <>
      <path d="M6 20v-6M12 20V5M18 20v-10" strokeWidth="3" />
    </>
  ),
  settings: (
    <>
      <circle cx="12" cy="12" r="3" />{' '}
      <path d="M12 3.500v3M12 17.500v3M3.5 12h3M17.5 12h3M6 6l2.1 2.100M15.9 15.9 18 18M18 6l-2.1 2.100M8.1 15.9 6 18" />
    </>
  ),
};
