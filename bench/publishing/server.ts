/**
 * The practice streaming server. Tells its port and, when asked, how many frames each publish had.
 */
import { startStreamingServer } from '../../practice/streaming/streamingServer.ts';

const server = await startStreamingServer();
process.on('message', () =>
  process.send?.(server.published.map((publish) => publish.frames.length)),
);
process.send?.(server.port);
