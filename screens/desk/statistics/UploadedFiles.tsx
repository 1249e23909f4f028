/*
 * Lists a council's files under a figure for the storage they use together. ReadArea handles the
 * state of the reading, and the loaded list becomes either a sentence, when it is empty, or the
 * total and the rows.
 */
import type { ReactElement } from 'react';
import { Figures } from '../../kit/index.ts';
import { bytesInWords } from '../../kit/sizes.ts';
import { ReadArea } from '../reading/ReadArea.tsx';
import type { ReadState } from '../reading/readState.ts';
import { shortDateInWords } from '../../words/days.ts';
import { countWords } from './statisticsWords.ts';
import { type CouncilFile, totalSize } from '../../vorbels/figures/usage.ts';

export type UploadedFilesProps = {
  state: ReadState<readonly CouncilFile[]>;
  onTryAgain: () => void;
};

export function UploadedFiles({ state, onTryAgain }: UploadedFilesProps): ReactElement {
  return (
    <ReadArea state={state} loading="Getting the council's files…" onTryAgain={onTryAgain}>
      {(files) =>
        files.length === 0 ? <p>This council has no files.</p> : <Files files={files} />
      }
    </ReadArea>
  );
}

/**
 * Rows keep the order in which the files arrive, and the name is the key, so names have to be
 * unique. A file whose modified is null shows its size without a date.
 */
function Files({ files }: { files: readonly CouncilFile[] }): ReactElement {
  // Counts every file in the list, so one file gives "in 1 file" and 1200 give "in 1,200 files".
  const line = `in ${countWords(files.length, 'file', 'files')}`;
  return (
    <>
      <Figures figures={[{ name: 'Storage used', value: bytesInWords(totalSize(files)), line }]} />
      <ul className="rows" aria-label="The council's files">
        {files.map(({ name, size, modified }) => (
          <li key={name} className="file">
            <span>{name}</span>
            <span className="small">
              {bytesInWords(size)}
              {modified !== null && ` · ${shortDateInWords(modified)}`}
            </span>
          </li>
        ))}
      </ul>
    </>
  );
}
