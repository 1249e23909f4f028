/**
 * The whole practice council: every server that Ondraval talks to, on free ports of this computer.
 *
 *     const council = await startPracticeCouncil({ folder });
 *     applicationForTheCouncil(join(folder, 'application'), council.applicationSettings);
 *
 * A build for practice takes its settings from settings.json beside this file (ONDRAVAL_SETTINGS
 * names it at the build), whose addresses lead nowhere. The copy has the council's in their place, so
 * that one build serves every run, each with ports of its own. The programs get `environment` as
 * well, and browsers `browserArguments`: then both believe the council's certificate. A development
 * server needs no copy: write `settings` to a file and name that in ONDRAVAL_SETTINGS.
 *
 * Sign in with `ADMIN` (example.ts). `store` holds all that the servers know: change it to put the
 * council into any state, and `script` a server's route to make it lie, stall or trickle.
 */
import { createHash, X509Certificate } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Settings } from '../../protocol/settings.ts';
import { startArchive } from '../archive/archive.ts';
import { createArchiveWorkshop } from '../archive/archiveWorkshop.ts';
import {
  createRelaysRecorder,
  createServersRecorder,
  showWhatWasSent,
} from '../archive/arrivedRecordings.ts';
import { makeRecordedFiles } from '../archive/recordedFiles.ts';
import { makeCertificate } from '../http/certificate.ts';
import { type KeptPort, keepAPort } from '../http/listen.ts';
import type { ScriptedServer } from '../http/scriptedServer.ts';
import { startPracticeMicrosoft } from '../microsoft/microsoft.ts';
import { type Relay, createRelay } from '../relay/relay.ts';
import type { StreamingServer } from '../streaming/streaming.ts';
import { startStreamingServer } from '../streaming/streamingServer.ts';
import { startTranscription } from '../transcription/transcription.ts';
import { startUploadService, type UploadService } from '../uploads/uploadService.ts';
import { bytesArrivedAt } from '../vorbels/streams.ts';
import { startVorbels, type Vorbels } from '../vorbels/vorbels.ts';
import { COUNCIL, exampleStore } from './example.ts';
import { fillTheArchive } from './exampleArchive.ts';
import { type Store, councilIn } from './store.ts';

export type PracticeCouncil = {
  /** What screens in a browser are built with. */
  readonly settings: Partial<Settings>;
  /** What the application is built with: it tests the network over HTTPS alone. */
  readonly applicationSettings: Partial<Settings>;
  readonly environment: Readonly<Record<string, string>>;
  readonly browserArguments: readonly string[];
  readonly store: Store;
  readonly vorbels: Vorbels;
  readonly streaming: StreamingServer;
  readonly uploads: UploadService;
  readonly microsoft: ScriptedServer;
  readonly archive: ScriptedServer;
  readonly transcription: ScriptedServer;
  readonly relay: Relay;
  close(): Promise<void>;
};

/** The servers whose addresses a build gets from its settings. */
const NAMED_IN_THE_SETTINGS = [
  'vorbels',
  'uploads',
  'archive',
  'transcription',
  'microsoft',
] as const;

/**
 * Ports that several councils use one after the other, so that one copy of a build serves them all.
 */
export type CouncilsPorts = Record<(typeof NAMED_IN_THE_SETTINGS)[number], KeptPort>;

export async function keepPortsForACouncil(): Promise<CouncilsPorts> {
  const kept = NAMED_IN_THE_SETTINGS.map(async (name) => [name, await keepAPort()]);
  return Object.fromEntries(await Promise.all(kept)) as CouncilsPorts;
}

/**
 * The log strikes the password out wherever it stands, so it must not be part of an ordinary word.
 */
const PUBLISHER = { user: 'practice', password: 'let-me-in' };
const TEAMS_KEY = '0123456789abcdef0123456789abcdef';
/** A Microsoft account that vorbels does not know. */
const NOT_LINKED = 'someone.else@council.example';
/** The real vorbels looks every five seconds; nobody who practises wants to wait for it. */
const VORBELS_LOOKS_EVERY_MILLISECONDS = 1000;

export async function startPracticeCouncil({
  folder,
  store: given,
  browsersBelieveIt = true,
  ports,
}: {
  /** Gets the certificate, and all that is sent and streamed. */
  folder: string;
  /** Used in place of the example council, which then has no recordings either. */
  store?: Store;
  /**
   * False for a browser that someone else starts, without `browserArguments`: it then uses HTTPS
   * only where it must.
   */
  browsersBelieveIt?: boolean;
  /** Left out, any free ports are used. */
  ports?: CouncilsPorts;
}): Promise<PracticeCouncil> {
  const store = given ?? exampleStore();
  const folderFor = (name: string) => {
    const path = join(folder, name);
    mkdirSync(path, { recursive: true });
    return path;
  };
  const certificate = makeCertificate(folderFor('certificate'));
  const certificateFile = join(folder, 'certificate', 'cert.pem');
  if (!given) fillTheArchive(store, await makeRecordedFiles(), Date.now());

  const streaming = await startStreamingServer({
    certificate,
    credential: PUBLISHER,
    folder: folderFor('streamed'),
  });
  const relay = createRelay(store, folderFor('relayed'));
  const bytesStreamed = bytesArrivedAt(streaming);
  const recorders = [
    createServersRecorder(store, streaming, folderFor('recorded')),
    createRelaysRecorder(store, relay, folderFor('recorded')),
  ];
  const secure = { certificate, plainToo: true };
  const vorbels = await startVorbels({
    ...secure,
    port: ports?.vorbels ?? 0,
    store,
    checksTheStreamEveryMilliseconds: VORBELS_LOOKS_EVERY_MILLISECONDS,
    bytesReceived: (council) => bytesStreamed(council) + relay.bytesReceived(council),
    recorder: {
      begin: (council) => recorders.forEach(({ begin }) => begin(council)),
      end: (council, meeting) => recorders.forEach(({ end }) => end(council, meeting)),
    },
    workshop: createArchiveWorkshop(store, folderFor('edited')),
    upgrade: relay.upgrade,
  });
  const uploads = await startUploadService({
    port: ports?.uploads ?? 0,
    folder: folderFor('uploads'),
    certificate,
    personOf: (token) => store.signedIn.get(token)?.id ?? null,
    arrived: (upload) => showWhatWasSent(store, upload),
  });
  const archive = await startArchive(store, { ...secure, port: ports?.archive ?? 0 });
  const transcription = await startTranscription(store, {
    ...secure,
    port: ports?.transcription ?? 0,
  });
  const people = [...store.councils.values()].flatMap((council) => council.people);
  const microsoft = await startPracticeMicrosoft({
    port: ports?.microsoft ?? 0,
    accounts: [...new Set(people.flatMap(({ microsoft }) => microsoft ?? [])), NOT_LINKED],
    tokens: store.microsoftTokens,
  });

  const addressOf = ({ address, plainAddress }: ScriptedServer) =>
    browsersBelieveIt ? address : plainAddress;
  store.archiveAddress = addressOf(archive);
  store.archiveSecureAddress = archive.address;
  store.vorbelsSecureAddress = vorbels.address;
  Object.assign(councilIn(store, COUNCIL), {
    publish: {
      url: `rtmps://localhost:${streaming.port}/live/${COUNCIL}`,
      user: PUBLISHER.user,
      pass: PUBLISHER.password,
    },
    teams: { url: `rtmps://localhost:${streaming.port}/live`, key: TEAMS_KEY },
  });

  const settings = {
    vorbelsUrl: vorbels.plainAddress,
    uploadUrl: uploads.address,
    archiveUrl: store.archiveAddress,
    transcriptionUrl: `${addressOf(transcription)}/api`,
    livePictureUrl: vorbels.address,
    microsoftLoginUrl: microsoft.address,
  };
  return {
    settings,
    applicationSettings: { ...settings, vorbelsUrl: vorbels.address },
    environment: { NODE_EXTRA_CA_CERTS: certificateFile },
    browserArguments: [`--ignore-certificate-errors-spki-list=${keyHash(certificate.certificate)}`],
    store,
    vorbels,
    archive,
    transcription,
    streaming,
    relay,
    uploads,
    microsoft,
    async close() {
      relay.close();
      const scripted = [vorbels, archive, transcription, microsoft];
      await Promise.all([...scripted.map((server) => server.close()), uploads.stop()]);
      await streaming.close();
    },
  };
}

/** The name by which browsers are told to trust a certificate. */
function keyHash(certificate: string): string {
  const key = new X509Certificate(certificate).publicKey.export({ type: 'spki', format: 'der' });
  return createHash('sha256').update(key).digest('base64');
}
