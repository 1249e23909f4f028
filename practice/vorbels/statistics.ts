/** The figures of a council's broadcasts, transcripts and files. */
import { sizeOf } from '../archive/archivedFile.ts';
import type { Store } from '../council/store.ts';
import { type Routes, forAPerson, success } from './answers.ts';

export function statisticsRoutes(store: Store): Routes {
  return {
    'GET /info/broadcasts/:council': forAPerson(store, ({ council }) => success(council.figures)),
    'GET /info/transcriptusage/:council': forAPerson(store, ({ council }) => {
      // The length is taken from where the last line starts, so that line's own duration is not
      // counted. A transcript without lines gives 0.
      const usage = [...council.transcripts].map(([event, { lines }]) => ({
        event,
        audioSeconds: lines.at(-1)?.start ?? 0,
      }));
      return success({ usage });
    }),
    'GET /info/fetchS3Files/:council': forAPerson(store, ({ session }) => {
      // The slash after the name matters: without it, a council called north would also get the
      // files of northeast. Keys go out without the leading slash.
      const own = [...store.files].filter(([path]) => path.startsWith(`/${session.council}/`));
      const contents = own.map(([path, file]) => ({
        Key: path.slice(1),
        Size: sizeOf(file),
        LastModified: file.addedAt,
      }));
      return success({ data: { Contents: contents } });
    }),
  };
}
