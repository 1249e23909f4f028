/**
 * Texts in a page's own storage that the screens can do without: where a browser blocks the
 * storage, nothing is kept and nothing fails.
 */
export type QuietTexts = {
  read(name: string): string | null;
  keep(name: string, text: string): void;
  forget(name: string): void;
};

type PageStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;

/** The storage is given by a function, as some browsers throw as soon as it is looked at. */
export function createQuietTexts(storage: () => PageStorage): QuietTexts {
  return {
    read: (name) => orNull(() => storage().getItem(name)),
    keep: (name, text) => void orNull(() => storage().setItem(name, text)),
    forget: (name) => void orNull(() => storage().removeItem(name)),
  };
}

function orNull<Value>(work: () => Value): Value | null {
  try {
    return work();
  } catch {
    return null;
  }
}
