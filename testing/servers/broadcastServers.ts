/** The two servers that a broadcast needs, and a meeting to broadcast to them. */
import type { BroadcastToPrepare } from '../../protocol/captureProtocol.ts';
import type {
  StreamingServer,
  StreamingServerOptions,
} from '../../practice/streaming/streaming.ts';
import { startStreamingServer } from '../../practice/streaming/streamingServer.ts';
import { bytesArrivedAt } from '../../practice/vorbels/streams.ts';
import { startVorbels, type Vorbels } from '../../practice/vorbels/vorbels.ts';

export type BroadcastServers = {
  readonly streaming: StreamingServer;
  /** This vorbels sees the sound that the streaming server has of the council's own stream. */
  readonly vorbels: Vorbels;
  readonly meeting: BroadcastToPrepare;
  /** Starts the meeting at vorbels, as the screens do. */
  startTheMeeting(): void;
  stopTheMeeting(): void;
  close(): Promise<void>;
};

const COUNCIL = 'practice';
const MEETING_ID = 12;
/** The real vorbels looks every five seconds, which no test wants to wait for. */
const VORBELS_LOOKS_EVERY_MILLISECONDS = 1000;

/** With a certificate, both speak TLS. */
export async function startBroadcastServers(
  options: StreamingServerOptions & { credential: { user: string; password: string } },
): Promise<BroadcastServers> {
  const { credential, certificate } = options;
  const streaming = await startStreamingServer(options);
  const vorbels = await startVorbels({
    ...(certificate && { certificate }),
    checksTheStreamEveryMilliseconds: VORBELS_LOOKS_EVERY_MILLISECONDS,
    bytesReceived: bytesArrivedAt(streaming),
  });
  const council = vorbels.council(COUNCIL);
  return {
    streaming,
    vorbels,
    meeting: {
      vorbelsAddress: vorbels.address,
      council: COUNCIL,
      meetingId: MEETING_ID,
      meetingTitle: 'A practice meeting',
      publishAddress: `${certificate ? 'rtmps' : 'rtmp'}://localhost:${streaming.port}/live/${COUNCIL}`,
      publishUser: credential.user,
      publishPassword: credential.password,
    },
    startTheMeeting() {
      const started = { eventId: MEETING_ID, lastBroadcastEventId: MEETING_ID };
      Object.assign(council, { ...started, action: 'streaming', startedAtMs: Date.now() });
    },
    stopTheMeeting: () => void Object.assign(council, { action: 'offline', eventId: null }),
    async close() {
      await Promise.all([vorbels.close(), streaming.close()]);
    },
  };
}
