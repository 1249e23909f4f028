/**
 * The whole practice council: every server that Ondraval talks to, on free ports of this computer.
 *
 *     const council = await startPracticeCouncil({ folder });
 *     copyForTheCouncil('out', join(folder, 'out'), council.settings);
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
import { makeCertificate } from '../http/certificate.ts';
import type { ScriptedServer } from '../http/scriptedServer.ts';
import { startPracticeMicrosoft } from '../microsoft/microsoft.ts';
import type { StreamingServer } from '../streaming/streaming.ts';
import { startStreamingServer } from '../streaming/streamingServer.ts';
import { startUploadService, type UploadService } from '../uploads/uploadService.ts';
import { bytesArrivedAt } from '../vorbels/streams.ts';
import { startVorbels, type Vorbels } from '../vorbels/vorbels.ts';
import { COUNCIL, exampleStore } from './example.ts';
import { type Store, councilIn } from './store.ts';

export type PracticeCouncil = {
  readonly settings: Partial<Settings>;
  readonly environment: Readonly<Record<string, string>>;
  readonly browserArguments: readonly string[];
  readonly store: Store;
  readonly vorbels: Vorbels;
  readonly streaming: StreamingServer;
  readonly uploads: UploadService;
  readonly microsoft: ScriptedServer;
  close(): Promise<void>;
};

/** The log strikes the password out, wherever it stands: it must be no other word's part. */
const PUBLISHER = { user: 'practice', password: 'let-me-in' };
/** The real one looks every five seconds; nobody who practises wants to wait for it. */
const VORBELS_LOOKS_EVERY_MILLISECONDS = 1000;

export async function startPracticeCouncil({
  folder,
  store = exampleStore(),
}: {
  /** For what is sent and streamed, and the certificate. */
  folder: string;
  store?: Store;
}): Promise<PracticeCouncil> {
  const folderFor = (name: string) => {
    const path = join(folder, name);
    mkdirSync(path, { recursive: true });
    return path;
  };
  const certificate = makeCertificate(folderFor('certificate'));
  const streaming = await startStreamingServer({
    certificate,
    credential: PUBLISHER,
    folder: folderFor('streamed'),
  });
  const vorbels = await startVorbels({
    store,
    checksTheStreamEveryMilliseconds: VORBELS_LOOKS_EVERY_MILLISECONDS,
    bytesReceived: bytesArrivedAt(streaming),
  });
  const uploads = await startUploadService({
    folder: folderFor('uploads'),
    personOf: (token) => store.signedIn.get(token)?.id ?? null,
  });
  const people = [...store.councils.values()].flatMap((council) => council.people);
  const microsoft = await startPracticeMicrosoft({
    accounts: [...new Set(people.flatMap(({ microsoft }) => microsoft ?? []))],
    tokens: store.microsoftTokens,
  });
  councilIn(store, COUNCIL).publish = {
    url: `rtmps://localhost:${streaming.port}/live/${COUNCIL}`,
    user: PUBLISHER.user,
    pass: PUBLISHER.password,
  };

  return {
    settings: {
      vorbelsUrl: vorbels.address,
      uploadUrl: uploads.address,
      microsoftLoginUrl: microsoft.address,
    },
    environment: { SSL_CERT_FILE: join(folder, 'certificate', 'cert.pem') },
    browserArguments: [`--ignore-certificate-errors-spki-list=${keyHash(certificate.certificate)}`],
    store,
    vorbels,
    streaming,
    uploads,
    microsoft,
    async close() {
      await Promise.all([vorbels.close(), uploads.stop(), streaming.close(), microsoft.close()]);
    },
  };
}

/** As browsers name a certificate that they are to believe. */
function keyHash(certificate: string): string {
  const key = new X509Certificate(certificate).publicKey.export({ type: 'spki', format: 'der' });
  return createHash('sha256').update(key).digest('base64');
}
