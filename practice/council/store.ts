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
  /** What the archive holds, by the path that it is asked for with. */
  readonly files: Map<string, ArchivedFile>;
  /** The archive's address as pages reach it, for the addresses in answers. */
  archiveAddress: string;
  archiveSecureAddress: string;
  vorbelsSecureAddress: string;
  /** Whose Microsoft account each of Microsoft's tokens is for. */
  readonly microsoftTokens: Map<string, string>;
  /** The version of the terms of use that everybody must have accepted, or null for none. */
  terms: string | null;
  /** What vorbels says of the application that asks. */
  update: { state: 'current' | 'warn' | 'required'; deadline?: string; meetingDay?: boolean };
  /** True when YouTube is set up on vorbels. */
  youTubeAvailable: boolean;
  /** Google's pages on which a channel is to be chosen: who asked for each, by its ticket. */
  readonly consentPages: Map<string, { council: string; askedBy: string }>;
  lastId: number;
};

export type ArchivedFile = { type: string; addedAt?: string } & (
  | { /** On the disk. */ path: string }
  | { body: string | Uint8Array }
);

export type SignedIn = {
  id: number;
  council: string;
  /** Left out, the person signed in by password. */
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
  /** The system that the council's agendas come from, with its page. */
  committeeSystem: { kind: 'mgov' | 'cmis'; address: string } | null;
  publicPage: string | null;
  transcriptionOffered: boolean;

  /** What it is broadcasting. While offline, `eventId` is a meeting that was got ready. */
  action: 'offline' | 'streaming' | 'paused';
  eventId: number | null;
  lastBroadcastEventId: number | null;
  startedAtMs: number | null;
  /** When its last pause ended. */
  resumedAtMs: number | null;
  stoppedAtMs: number | null;
  /** True when anyone may listen. */
  public: boolean;
  /** True when the broadcast's sound comes from a Teams meeting. */
  soundFromTeams: boolean;
  /** Where a device is to publish the sound, and as whom. */
  publish: { url: string; user: string; pass: string } | null;
  /** Where Teams is to publish the sound. */
  teams: { url: string; key: string } | null;
  /** What there is to see of the meeting on air. */
  picture: 'frame' | 'signal arriving' | 'nothing';
  /**
   * The number of listeners in each minute of the broadcast, from the first on; made up when null.
   */
  listeners: number[] | null;
  /** The meetings that support was told of for their silence. */
  readonly silenceAlerts: number[];

  readonly roster: Councillor[];
  readonly keyTerms: { term: string; enabled: boolean }[];
  youTube: YouTubeChannel | null;
  readonly figures: {
    since: string;
    meetingsBroadcast: number;
    broadcasts: number;
    secondsBroadcast: number;
    broadcastsWithoutLength: number;
  };

  readonly meetings: Map<number, Meeting>;
  /** What support was told of, the oldest first. */
  readonly reports: Record<string, unknown>[];
  /** The recordings that vorbels shows, by the meeting's id. */
  readonly recordings: Map<number, ShownRecording>;
  /** Every change of a recording that was asked for. */
  readonly edits: Map<number, Edit>;
  /** By the meeting's id. */
  readonly transcripts: Map<number, Transcript>;
  /** By the meeting's id. */
  readonly onYouTube: Map<number, MeetingOnYouTube>;
};

export type Councillor = {
  id: string;
  name: string;
  role: string | null;
  party: string | null;
  ward: string | null;
  /** Its path in the archive. */
  photo: string | null;
  source: 'moderngov' | 'added';
};

export type Person = {
  id: number;
  name: string;
  email: string;
  role: 'admin' | 'member';
  password: string | null;
  /** The Microsoft account that signs them in too. */
  microsoft: string | null;
  /** The code with which the person joins, or chooses a new password. */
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
  /** The file that is played. One that a device uploaded has "-app_" in its name. */
  path: string;
  recordedAtMs: number | null;
  /** The original comes first. Left out until somebody asks for them. */
  versions?: Version[];
  keyFrames?: { state: JobState; keyframesMs: number[] | null };
  /** The edit that looked for its pauses. */
  pausesEdit?: number;
  lastFailure?: { failure: string; atMs: number; by: string };
};

export type JobState = 'waiting' | 'running' | 'done' | 'failed';
/** In milliseconds of the original. */
export type Span = [from: number, to: number];
/** `at` is where it begins in the version's own time. */
export type KeptPiece = [from: number, to: number, at: number];

export type Version = {
  assetId: number;
  file: string;
  /** Null for the whole original. */
  kept: KeptPiece[] | null;
  /** The pauses in whose place a sentence is spoken. */
  sentencePauses: Span[];
  split: boolean;
  secondMeeting: { id: number; title: string } | null;
  madeAtMs: number | null;
  madeBy: string | null;
  joined: boolean;
  /** How the making of its waveform stands; left out until somebody asks for it. */
  waveform?: JobState;
};

export type Edit = {
  id: number;
  kind: 'trim' | 'split' | 'restore' | 'pauses';
  meeting: number;
  state: JobState;
  failure: string | null;
  toAssetId: number | null;
  secondEventId: number | null;
  pausesMs: Span[] | null;
};

export type Transcript = {
  /** Tells which broadcast the transcript is of: a change is refused once there is another. */
  startedAt: string;
  /** Null while the meeting goes on. */
  endedAt: string | null;
  /** By the speaker's number. */
  speakerNames: Record<string, string>;
  lines: TranscriptLine[];
  /** How much of a broadcast has been heard so far, while it is followed. */
  heardSeconds?: number;
  visible: boolean;
  summary: { text: string; version: number; held: boolean } | null;
  /** The job that transcribes the recording; null when nobody asked for it. */
  job: TranscriptionJob | null;
};

export type TranscriptLine = {
  seq: number;
  /** In seconds of the original. */
  start: number;
  /** Counted from 0. */
  speaker: number;
  text: string;
  corrected: boolean;
};

export type TranscriptionJob = {
  state: 'running' | 'done' | 'failed';
  failure: string | null;
  lines: number | null;
  heldBack: string | null;
};

export type YouTubeChannel = {
  title: string;
  mustConnectAgain: boolean;
  connectedAtMs: number;
  connectedBy: string | null;
};

export type Privacy = 'public' | 'unlisted' | 'private';

export type MeetingOnYouTube = {
  send: {
    state: 'waiting' | 'uploading' | 'processing' | 'done' | 'failed';
    privacy: Privacy;
    videoId: string | null;
    chapters: number | null;
    failure: string | null;
  } | null;
  onYouTube: { videoId: string; privacy: Privacy; file: string } | null;
  earlierShowing: number;
  /** The officer's choice, and what became of it. */
  live: {
    chosen: boolean;
    privacy: Privacy | null;
    state: 'starting' | 'live' | 'ended' | 'failed' | null;
    startedAt: number | null;
    sentence: string | null;
    videoId: string | null;
  };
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
    files: new Map(),
    archiveAddress: '',
    archiveSecureAddress: '',
    vorbelsSecureAddress: '',
    consentPages: new Map(),
    microsoftTokens: new Map(),
    terms: null,
    update: { state: 'current' },
    youTubeAvailable: true,
    lastId: 50_000,
  };
}

/** Gives an id that nothing of any council has. */
export function nextId(store: Store): number {
  store.lastId += 1;
  return store.lastId;
}

/** Finds the council, or makes an empty one. */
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
    resumedAtMs: null,
    stoppedAtMs: null,
    public: true,
    soundFromTeams: false,
    publish: null,
    teams: null,
    picture: 'nothing',
    listeners: null,
    silenceAlerts: [],
    roster: [],
    keyTerms: [],
    youTube: null,
    figures: {
      since: '2025-01-14',
      meetingsBroadcast: 0,
      broadcasts: 0,
      secondsBroadcast: 0,
      broadcastsWithoutLength: 0,
    },
    meetings: new Map(),
    reports: [],
    recordings: new Map(),
    edits: new Map(),
    transcripts: new Map(),
    onYouTube: new Map(),
  };
}
