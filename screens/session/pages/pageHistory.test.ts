import { expect, test } from 'vitest';
import { type PageHistoryParts, createPageHistory } from './pageHistory.ts';

/** A browser's history. It goes back only when the test says so. */
function browserAt(...entries: unknown[]) {
  const unsaved = { leave: null as (() => void) | null, is: false };
  let at = entries.length - 1;
  let moved: (() => void) | null = null;
  let steps = 0;
  const history = {
    get state() {
      return entries[at];
    },
    pushState(state: unknown) {
      // A push drops the entries ahead of the current one, as in a browser. From [null, council]
      // at place 0, pushing broadcast gives [null, broadcast].
      entries.splice(at + 1, Infinity, state);
      at += 1;
    },
    replaceState: (state: unknown) => void (entries[at] = state),
    // Only counts the step. The place stays as it was until arrive, which leaves a test room to
    // open pages in between.
    back: () => void (steps -= 1),
  };
  const parts: PageHistoryParts = {
    history,
    onMoved: (listener) => ((moved = listener), () => (moved = null)),
    isAPage: (name) => ['home', 'broadcast', 'council'].includes(name),
    mayLeave(leave) {
      unsaved.leave = leave;
      return !unsaved.is;
    },
  };
  const pages = createPageHistory(parts);
  pages.begin();
  // Without a number, this carries out the steps that back() asked for. With one, it acts as the
  // person's own Back (-1) or Forward (1).
  const arrive = (by = steps) => {
    steps = 0;
    if (by === 0) return;
    at += by;
    moved?.();
  };
  return { parts, pages, arrive, entries: () => entries.slice(0, at + 1), history, unsaved };
}

test('one entry stands above Home, whichever pages were opened, and Back leads Home', () => {
  const { pages, arrive, entries } = browserAt(null);
  pages.open('broadcast');
  pages.open('council');
  expect(entries()).toEqual([null, { ondravalPage: 'council' }]);
  arrive(-1);
  expect(pages.state()).toBe('home');
  arrive(1);
  expect(pages.state()).toBe('council');
});

// The first goHome asks for one step back, and the later calls change only the open page. On
// arrival that page is broadcast, so it is pushed above Home.
test('a page opened while the browser still goes back gets an entry of its own', () => {
  const { pages, arrive, entries } = browserAt(null);
  pages.open('council');
  pages.goHome();
  pages.open('broadcast');
  pages.goHome();
  pages.open('broadcast');
  arrive();
  expect([pages.state(), entries()]).toEqual(['broadcast', [null, { ondravalPage: 'broadcast' }]]);
});

// Both page histories get the same history object, so the second one knows that the first one's
// Back is still to come and does not take it for the person's.
test("new pages stay open when the browser's answer to the old pages' Back arrives", () => {
  const { parts, pages, arrive, entries } = browserAt(null);
  pages.open('broadcast');
  pages.end();
  const next = createPageHistory(parts);
  next.begin();
  next.open('broadcast');
  arrive();
  expect([next.state(), entries()]).toEqual(['broadcast', [null, { ondravalPage: 'broadcast' }]]);
});

test('a page that is loaded again begins at Home, and Back to a page that no longer exists leads there', () => {
  const { pages, entries, history, arrive } = browserAt(null, { ondravalPage: 'council' });
  expect([pages.state(), entries()]).toEqual(['home', [null, {}]]);
  pages.open('broadcast');
  history.replaceState({ ondravalPage: 'settings' });
  arrive(-1);
  arrive(1);
  expect([pages.state(), entries().at(-1)]).toEqual(['home', {}]);
});

test('a history that ends and begins again at once keeps the open page', () => {
  const { pages, arrive, entries } = browserAt(null);
  pages.open('council');
  pages.end();
  pages.begin();
  arrive();
  expect([pages.state(), entries()]).toEqual(['council', [null, { ondravalPage: 'council' }]]);
});

test("the page's entry is taken out of the browser's history at the end", () => {
  const { pages, arrive, entries } = browserAt(null);
  pages.open('council');
  pages.end();
  arrive();
  expect(entries()).toEqual([null]);
});

// Back replaces the question about broadcast with one about Home, so agreeing leads Home. Until
// then council is pushed again, as the browser has already left its entry.
test('a page with unsaved work stays open until the person agrees to leave it', () => {
  const { pages, arrive, entries, unsaved } = browserAt(null);
  pages.open('council');
  unsaved.is = true;
  pages.open('broadcast');
  arrive(-1);
  expect([pages.state(), entries()]).toEqual(['council', [null, { ondravalPage: 'council' }]]);
  unsaved.leave?.();
  arrive();
  expect([pages.state(), entries()]).toEqual(['home', [null]]);
});
