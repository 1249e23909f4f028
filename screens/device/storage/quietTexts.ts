/** Texts in a page's own storage that can be done without: where a browser blocks it, nothing is kept. */
export type QuietTexts = {
  read(name: string): string | null;
  keep(name: string, text: string): void;
  forget(name: string): void;
};

type PageStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;

/** Some browsers throw already when the storage is looked at, so it is given by a function. */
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
