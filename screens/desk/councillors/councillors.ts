/** The council's roster and key terms: reads them, keeps what the officer edits, and saves it. */
import { isolated } from '../../words/names.ts';
import {
  ChangedByBoth,
  changedByBothText,
  orWasItDone,
  saveAmongMany,
} from '../../kit/state/changedByMany.ts';
import { type ChangesRun, createChangeRunner } from '../../kit/state/changeRunner.ts';
import { createStore, type Readable } from '../../kit/state/store.ts';
import { isNotAuthorised, messageOf, VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import { LOADING, type ReadState } from '../reading/readState.ts';
import {
  MESSAGE_CHANGE_NOT_SAVED,
  MESSAGE_CHECK_COUNCILLORS_SAVED,
  personNowText,
  refreshOutcomeText,
  removedText,
  termNowText,
} from './councillorsWords.ts';
import { type KeyTerm, MESSAGE_TOO_MANY_TERMS, MOST_TERMS } from './keyTerms.ts';
import type { Councillor, OwnCouncillorRow, RefreshOutcome } from './roster.ts';

export type Roster = {
  councillors: readonly Councillor[];
  /** The councillors that the council added itself, as the officer has edited them. */
  own: readonly OwnCouncillorRow[];
};
export type KeyTerms = { saved: readonly KeyTerm[]; edited: readonly KeyTerm[] };

export type CouncillorsState = ChangesRun<CouncillorsChange> & {
  roster: ReadState<Roster>;
  keyTerms: ReadState<KeyTerms>;
};

/** A change of a photo has the councillor's id in its name. */
export type CouncillorsChange = 'councillors' | 'keyTerms' | 'refresh' | `photo ${string}`;

export type CouncillorsController = Readable<CouncillorsState> & {
  readTheRoster(): void;
  readTheKeyTerms(): void;
  editOwn(own: readonly OwnCouncillorRow[]): void;
  addOwn(): void;
  removeOwn(row: OwnCouncillorRow): void;
  saveOwn(): void;
  refresh(): void;
  addPhoto(councillor: Councillor, file: Blob): void;
  addKeyTerm(term: string): void;
  removeKeyTerm(term: KeyTerm): void;
  saveKeyTerms(): void;
  end(): void;
};

export type CouncillorsParts = {
  vorbels: {
    readTheRoster(): Promise<Councillor[]>;
    saveOwnCouncillors(rows: readonly OwnCouncillorRow[]): Promise<void>;
    refreshFromModernGov(): Promise<RefreshOutcome>;
    savePhoto(councillor: string, photo: string): Promise<void>;
    readKeyTerms(): Promise<KeyTerm[]>;
    saveKeyTerms(terms: readonly KeyTerm[]): Promise<void>;
  };
  /** Fails with a sentence that can be shown. */
  photoAsJpeg(file: Blob): Promise<string>;
  checkSession(note: string): void;
};

export function createCouncillors(parts: CouncillorsParts): CouncillorsController {
  const { vorbels } = parts;
  const { run, say, ...changes } = createChangeRunner<CouncillorsChange>({
    ...parts,
    inWords: refusalText,
    // The lists are read again before anybody can edit further, as the read would overwrite that.
    async afterEach(failure, change) {
      // A refresh can fail after vorbels has taken some people in, so the roster is read even then.
      if (failure !== null && change !== 'refresh') return;
      await (change === 'keyTerms' ? readTheKeyTerms() : readTheRoster());
    },
  });
  const shown = createStore<CouncillorsState>({
    roster: LOADING,
    keyTerms: LOADING,
    ...changes.state(),
  });
  let rowsAdded = 0;
  let hasEnded = false;

  const set = (changed: Partial<CouncillorsState>) => {
    if (!hasEnded) shown.set({ ...shown.state(), ...changed });
  };

  async function readTheRoster(): Promise<void> {
    try {
      const councillors = await vorbels.readTheRoster();
      set({ roster: { read: 'loaded', value: { councillors, own: ownOf(councillors) } } });
    } catch (failure) {
      set({ roster: { read: 'failed', message: messageOf(failure) } });
    }
  }

  async function readTheKeyTerms(): Promise<void> {
    try {
      const saved = await vorbels.readKeyTerms();
      set({ keyTerms: { read: 'loaded', value: { saved, edited: saved } } });
    } catch (failure) {
      set({ keyTerms: { read: 'failed', message: messageOf(failure) } });
    }
  }

  function refusalText(failure: unknown): string {
    const isRefused = failure instanceof VorbelsError && failure.status === 401;
    if (!isRefused && !isNotAuthorised(failure)) return messageOf(failure);
    parts.checkSession(MESSAGE_CHECK_COUNCILLORS_SAVED);
    return MESSAGE_CHANGE_NOT_SAVED;
  }

  function editOwn(edit: (own: readonly OwnCouncillorRow[]) => readonly OwnCouncillorRow[]): void {
    const { roster } = shown.state();
    if (roster.read !== 'loaded') return;
    set({ roster: { read: 'loaded', value: { ...roster.value, own: edit(roster.value.own) } } });
  }

  function editKeyTerms(edit: (terms: readonly KeyTerm[]) => readonly KeyTerm[]): void {
    const { keyTerms } = shown.state();
    if (keyTerms.read !== 'loaded') return;
    const { saved, edited } = keyTerms.value;
    set({ keyTerms: { read: 'loaded', value: { saved, edited: edit(edited) } } });
  }

  async function saveOwn({ councillors, own }: Roster): Promise<string> {
    const seen = ownOf(councillors);
    const byPerson = (rows: readonly OwnCouncillorRow[]) =>
      byName(rows, (row) => personIn(row, seen));
    let there = councillors;
    const { now, whole, changedByBoth } = await saveAmongMany({
      seen: byPerson(seen),
      wanted: byPerson(own),
      async read() {
        there = await vorbels.readTheRoster();
        return byPerson(ownOf(there));
      },
      send: (rows) => vorbels.saveOwnCouncillors([...rows.values()]),
      isTheSame: isTheSamePerson,
    });
    if (changedByBoth.length === 0) return "The council's own councillors are saved.";
    const rows = [...whole].map(([person, row]) => (now.has(person) ? row : { ...row, id: null }));
    set({ roster: { read: 'loaded', value: { councillors: there, own: rows } } });
    const howTheyAreNow = changedByBoth.map((person) =>
      personNowText(seen.find(({ id }) => id === person)?.name ?? '', now.get(person) ?? null),
    );
    throw new ChangedByBoth(changedByBothText(...howTheyAreNow));
  }

  async function saveKeyTerms({ saved, edited }: KeyTerms): Promise<string> {
    let there = saved;
    const seen = byTerm(saved);
    const { now, whole, changedByBoth } = await saveAmongMany({
      seen,
      wanted: byTerm(edited),
      async read() {
        there = await vorbels.readKeyTerms();
        return byTerm(there);
      },
      async send(terms) {
        const together = [...terms.values()];
        if (together.length > MOST_TERMS) {
          set({ keyTerms: { read: 'loaded', value: { saved: there, edited: together } } });
          throw new ChangedByBoth(MESSAGE_TOO_MANY_TERMS);
        }
        await vorbels.saveKeyTerms(together);
      },
      // People switch a term on by removing it and adding it again, so the same word can still be a
      // change.
      isTheSame: (one, other) => one.term === other.term && one.on === other.on,
    });
    if (changedByBoth.length === 0) return 'The key terms are saved.';
    set({ keyTerms: { read: 'loaded', value: { saved: there, edited: [...whole.values()] } } });
    const howTheyAreNow = changedByBoth.map((term) =>
      termNowText(seen.get(term)?.term ?? '', now.get(term)?.term ?? null),
    );
    throw new ChangedByBoth(changedByBothText(...howTheyAreNow));
  }

  const tellRemoved = (name: string) => say({ text: removedText(name), isRefusal: false });

  changes.subscribe(() => set(changes.state()));
  void readTheRoster();
  void readTheKeyTerms();
  return {
    state: shown.state,
    subscribe: shown.subscribe,
    readTheRoster() {
      set({ roster: LOADING });
      void readTheRoster();
    },
    readTheKeyTerms() {
      set({ keyTerms: LOADING });
      void readTheKeyTerms();
    },
    editOwn: (own) => editOwn(() => own),
    addOwn() {
      rowsAdded += 1;
      const key = `new-${rowsAdded}`;
      editOwn((own) => [...own, { key, id: null, name: '', role: '' }]);
    },
    removeOwn(row) {
      editOwn((own) => own.filter(({ key }) => key !== row.key));
      tellRemoved(row.name);
    },
    saveOwn() {
      const { roster } = shown.state();
      if (roster.read !== 'loaded') return;
      run('councillors', () => saveOwn(roster.value));
    },
    refresh() {
      run('refresh', async () => refreshOutcomeText(await vorbels.refreshFromModernGov()));
    },
    addPhoto({ id, name, photo }, file) {
      run(`photo ${id}`, async () => {
        const saved = vorbels.savePhoto(id, await parts.photoAsJpeg(file));
        await orWasItDone(saved, async () => {
          const councillors = await vorbels.readTheRoster();
          return councillors.some((now) => now.id === id && now.photo !== photo);
        });
        return `The photo of ${isolated(name)} is added.`;
      });
    },
    addKeyTerm: (term) => editKeyTerms((terms) => [...terms, { term, on: true }]),
    removeKeyTerm(term) {
      editKeyTerms((terms) => terms.filter((other) => other !== term));
      tellRemoved(term.term);
    },
    saveKeyTerms() {
      const { keyTerms } = shown.state();
      if (keyTerms.read !== 'loaded') return;
      run('keyTerms', () => saveKeyTerms(keyTerms.value));
    },
    end() {
      hasEnded = true;
      changes.end();
    },
  };
}

export function isRosterChanged({ councillors, own }: Roster): boolean {
  const saved = ownOf(councillors);
  const isAsSaved = (row: OwnCouncillorRow, at: number) =>
    row.id === saved[at]?.id && row.name === saved[at].name && row.role === saved[at].role;
  return own.length !== saved.length || !own.every(isAsSaved);
}

export function areKeyTermsChanged({ saved, edited }: KeyTerms): boolean {
  const isAsSaved = ({ term, on }: KeyTerm, at: number) =>
    term === saved[at]?.term && on === saved[at].on;
  return edited.length !== saved.length || !edited.every(isAsSaved);
}

function ownOf(councillors: readonly Councillor[]): OwnCouncillorRow[] {
  return councillors
    .filter(({ fromModernGov }) => !fromModernGov)
    .map(({ id, name, role }) => ({ key: id, id, name, role: role ?? '' }));
}

/**
 * Finds a person by the id that was shown, or by name and role when there is none: a save gives
 * people new ids.
 */
function personIn(row: OwnCouncillorRow, seen: readonly OwnCouncillorRow[]): string {
  const known = row.id !== null && seen.some(({ id }) => id === row.id);
  return known ? String(row.id) : `${row.name.trim()}\n${row.role.trim()}`;
}

function isTheSamePerson(one: OwnCouncillorRow, other: OwnCouncillorRow): boolean {
  return one.name.trim() === other.name.trim() && one.role.trim() === other.role.trim();
}

function byTerm(terms: readonly KeyTerm[]): Map<string, KeyTerm> {
  return byName(terms, ({ term }) => term.toLowerCase());
}

/**
 * An older list can have the same name twice. The second then gets a key of its own, so that
 * neither is lost.
 */
function byName<Listed>(
  all: readonly Listed[],
  nameOf: (listed: Listed) => string,
): Map<string, Listed> {
  const named = new Map<string, Listed>();
  for (const listed of all) {
    let name = nameOf(listed);
    while (named.has(name)) name += '\n';
    named.set(name, listed);
  }
  return named;
}
