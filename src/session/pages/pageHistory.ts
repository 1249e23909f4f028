/**
 * The open page in the browser's history: Home has no entry of its own, and at most one stands above
 * it, so that Back always leads Home. Going back takes the browser a moment; a page opened meanwhile
 * gets its entry once it has arrived.
 */
import { isARecord, textIn } from '../../../protocol/records.ts';
import { type Readable, createStore } from '../../kit/state/store.ts';

export const HOME = 'home';
const PAGE_KEY = 'ondravalPage';

export type PageHistory = Readable<string> & {
  begin(): void;
  open(page: string): void;
  goHome(): void;
  /** Gives the entry back. */
  end(): void;
};

export type PageHistoryParts = {
  history: Pick<History, 'state' | 'pushState' | 'replaceState' | 'back'>;
  /** Tells each time that the browser has gone back or forward. */
  onMoved(listener: () => void): () => void;
  isAPage(name: string): boolean;
};

export function createPageHistory({ history, onMoved, isAPage }: PageHistoryParts): PageHistory {
  const store = createStore(HOME);
  let isGoingBack = false;
  let stopListening: (() => void) | null = null;

  const entryFor = (page: string) => (page === HOME ? {} : { [PAGE_KEY]: page });

  function goBack(): void {
    isGoingBack = true;
    history.back();
  }

  function moved(): void {
    if (isGoingBack) {
      isGoingBack = false;
      if (store.state() !== HOME) history.pushState(entryFor(store.state()), '');
      return;
    }
    const named = pageNamedIn(history.state);
    const page = named !== null && isAPage(named) ? named : HOME;
    if (named !== null && page === HOME) history.replaceState({}, '');
    store.set(page);
  }

  return {
    state: store.state,
    subscribe: store.subscribe,
    begin() {
      // The page was loaded again, and begins at Home.
      if (pageNamedIn(history.state) !== null) history.replaceState({}, '');
      stopListening = onMoved(moved);
    },
    open(page) {
      const from = store.state();
      if (page === from) return;
      if (page === HOME) {
        store.set(HOME);
        if (!isGoingBack) goBack();
        return;
      }
      store.set(page);
      if (isGoingBack) return;
      if (from === HOME) history.pushState(entryFor(page), '');
      else history.replaceState(entryFor(page), '');
    },
    goHome() {
      this.open(HOME);
    },
    end() {
      stopListening?.();
      if (store.state() !== HOME && !isGoingBack) history.back();
    },
  };
}

export function pageNamedIn(entry: unknown): string | null {
  return isARecord(entry) ? textIn(entry, PAGE_KEY) : null;
}
