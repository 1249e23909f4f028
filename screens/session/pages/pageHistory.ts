/**
 * Keeps the open page in the browser's history. Home has no entry of its own and any other page has
 * one, so Back always leads Home. The browser takes a moment to go back; a page opened meanwhile
 * gets its entry after that.
 */
import { isARecord, textIn } from '../../../tools/records.ts';
import { type Readable, createStore } from '../../kit/state/store.ts';

export const HOME = 'home';
const PAGE_KEY = 'ondravalPage';
/**
 * Histories that are still going back. Kept here, as the pages that asked for it may be gone when
 * the browser gets there, for example when somebody else signs in.
 */
const GOING_BACK = new WeakSet<PageHistoryParts['history']>();

export type PageHistory = Readable<string> & {
  begin(): void;
  open(page: string): void;
  /** For a page's own Back button. The page has already asked about unsaved work. */
  goHome(): void;
  /** Takes the open page's entry out of the browser's history. */
  end(): void;
};

export type PageHistoryParts = {
  history: Pick<History, 'state' | 'pushState' | 'replaceState' | 'back'>;
  /** Tells each time that the browser has gone back or forward. */
  onMoved(listener: () => void): () => void;
  isAPage(name: string): boolean;
  /**
   * False when the open page has unsaved work. The person is then asked, and `leave` is called if
   * they agree.
   */
  mayLeave(leave: () => void): boolean;
};

export function createPageHistory(parts: PageHistoryParts): PageHistory {
  const { history, onMoved, isAPage, mayLeave } = parts;
  const store = createStore(HOME);
  let stopListening: (() => void) | null = null;

  const entryFor = (page: string) => (page === HOME ? {} : { [PAGE_KEY]: page });

  function goBack(): void {
    GOING_BACK.add(history);
    history.back();
  }

  function moved(): void {
    if (GOING_BACK.delete(history)) {
      if (store.state() !== HOME) history.pushState(entryFor(store.state()), '');
      return;
    }
    const named = pageNamedIn(history.state);
    const page = named !== null && isAPage(named) ? named : HOME;
    const from = store.state();
    if (page !== from && !mayLeave(() => show(page))) {
      // The browser has already gone back, so the page gets a new entry.
      history.pushState(entryFor(from), '');
      return;
    }
    if (named !== null && page === HOME) history.replaceState({}, '');
    store.set(page);
  }

  function show(page: string): void {
    const from = store.state();
    if (page === from) return;
    store.set(page);
    if (GOING_BACK.has(history)) return;
    if (page === HOME) goBack();
    else if (from === HOME) history.pushState(entryFor(page), '');
    else history.replaceState(entryFor(page), '');
  }

  return {
    state: store.state,
    subscribe: store.subscribe,
    begin() {
      // After a reload, the entry of the page that was open is still there, but the screens begin
      // at Home.
      if (pageNamedIn(history.state) !== null) history.replaceState({}, '');
      stopListening = onMoved(moved);
    },
    open(page) {
      if (page !== store.state() && mayLeave(() => show(page))) show(page);
    },
    goHome: () => show(HOME),
    end() {
      stopListening?.();
      // The history may begin again before the browser has gone back.
      if (store.state() !== HOME && !GOING_BACK.has(history)) goBack();
    },
  };
}

export function pageNamedIn(entry: unknown): string | null {
  return isARecord(entry) ? textIn(entry, PAGE_KEY) : null;
}
