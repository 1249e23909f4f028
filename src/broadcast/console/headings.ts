import { createContext } from 'react';

/** What the headings are below a meeting's name, which in Teams is the page's own heading. */
export const ConsoleHeadings = createContext<{ part: 'h2' | 'h3'; within: 'h2' | 'h4' }>({
  part: 'h3',
  within: 'h4',
});
