/**
 * The practice servers of a broadcast. Tells which meeting to broadcast and, when asked, how many
 * frames came.
 */
import { startBroadcastServers } from '../../testing/servers/broadcastServers.ts';

const credential = { user: 'bench', password: 'let-me-in' };
const { meeting, startTheMeeting, streaming } = await startBroadcastServers({ credential });
startTheMeeting();
process.on('message', () =>
  process.send?.(streaming.published.map((publish) => publish.frames.length)),
);
process.send?.(meeting);
