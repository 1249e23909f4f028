/**
 * All that the practice servers know, as plain data. Every route reads and writes it and keeps
 * nothing of its own, so a test puts a council into any state by changing it here.
 */

export type Store = {
  readonly councils: Map<string, Council>;
  /** Who is signed in, by session token. Nobody is at first. */
  readonly signedIn: Map<string, SignedIn>;
  /** What each person was sent, the oldest first: the codes that invitations and resets need. */
  readonly emails: Email[];
  /** Whose Microsoft account each of Microsoft's tokens is for. */
  readonly microsoftTokens: Map<string, string>;
  /** The version of the terms of use that everybody must have accepted, or null for none. */
  terms: string | null;
  /** What vorbels says of the application that asks. */
  update: { state: 'current' | 'warn' | 'required'; deadline?: string; meetingDay?: boolean };
  lastId: number;
};

export type SignedIn = {
  id: number;
  council: string;
  /** By password when none is given. */
  signedInWith?: 'password' | 'invitation' | 'microsoft';
};

export type Email = {
  to: string;
  subject: 'invitation' | 'reset';
  code: string;
};

export type Council = {
  title: string;
  readonly people: Person[];
  website: string | null;
  /** Where its agendas come from: the system's page, and which system it is. */
  committeeSystem: { kind: 'mgov' | 'cmis'; address: string } | null;
  publicPage: string | null;
  transcriptionOffered: boolean;

  /** What it is broadcasting. While offline, `eventId` is a meeting that was got ready. */
  action: 'offline' | 'streaming' | 'paused';
  eventId: number | null;
  lastBroadcastEventId: number | null;
  startedAtMs: number | null;
  stoppedAtMs: number | null;
  /** Anyone may listen. */
  public: boolean;
  /** The broadcast's sound comes from a Teams meeting. */
  soundFromTeams: boolean;
  /** Where a device is to publish the sound, and as whom. */
  publish: { url: string; user: string; pass: string } | null;
  /** Where Teams is to. */
  teams: { url: string; key: string } | null;
  /** What there is to see of the meeting on air. */
  picture: { shows: 'frame'; address: string } | { shows: 'signal arriving' | 'nothing' };
  /** Of each minute of the broadcast, the first first; when null they are made up. */
  listeners: number[] | null;
  /** The meetings that support was told of for their silence. */
  readonly silenceAlerts: number[];

  readonly meetings: Map<number, Meeting>;
  /** What support was told of, the oldest first. */
  readonly reports: Record<string, unknown>[];
  /** The recordings that vorbels shows, by the meeting's id. */
  readonly recordings: Map<number, ShownRecording>;
};

export type Person = {
  id: number;
  name: string;
  email: string;
  role: 'admin' | 'member';
  password: string | null;
  /** The Microsoft account that signs them in too. */
  microsoft: string | null;
  /** For joining, or choosing a new password. */
  code: { text: string; until: string } | null;
  lastSignInAt: string | null;
  termsAccepted: string | null;
};

export type Meeting = {
  title: string;
  venue: string | null;
  /** The day and the clock in the council's town, written as though they were UTC. */
  date: string;
  published: boolean;
  transcription: boolean;
  source: 'mgov' | 'cmis' | 'hand';
  readonly agenda: AgendaItem[];
};

export type AgendaItem = {
  id: number;
  number: string | null;
  title: string;
  /** Where it begins in the recording, in seconds. */
  offset: number | null;
  updatedAt: string;
};

export type ShownRecording = {
  /** One that a device uploaded has "-app_" in its name. */
  path: string;
  recordedAtMs: number | null;
};

export function newPerson(facts: Pick<Person, 'id' | 'name' | 'email'> & Partial<Person>): Person {
  return {
    role: 'member',
    password: null,
    microsoft: null,
    code: null,
    lastSignInAt: null,
    termsAccepted: null,
    ...facts,
  };
}

export function emptyStore(): Store {
  return {
    councils: new Map(),
    signedIn: new Map(),
    emails: [],
    microsoftTokens: new Map(),
    terms: null,
    update: { state: 'current' },
    lastId: 50_000,
  };
}

/** No two things of any council share one. */
export function nextId(store: Store): number {
  store.lastId += 1;
  return store.lastId;
}

/** Made at its first mention, with nothing in it. */
export function councilIn(store: Store, name: string): Council {
  const known = store.councils.get(name) ?? emptyCouncil(name);
  store.councils.set(name, known);
  return known;
}

export function emptyCouncil(name: string): Council {
  return {
    title: name,
    people: [],
    website: null,
    committeeSystem: null,
    publicPage: null,
    transcriptionOffered: true,
    action: 'offline',
    eventId: null,
    lastBroadcastEventId: null,
    startedAtMs: null,
    stoppedAtMs: null,
    public: true,
    soundFromTeams: false,
    publish: null,
    teams: null,
    picture: { shows: 'nothing' },
    listeners: null,
    silenceAlerts: [],
    meetings: new Map(),
    reports: [],
    recordings: new Map(),
  };
}
