import type { ReactElement, ReactNode } from 'react';
import type { CaptureWarning } from '../../../protocol/captureProtocol.ts';
import { Mark } from '../../kit/index.ts';
import type { CheckMark } from '../words/checks.ts';
import { CaptureWarnings } from './CaptureWarnings.tsx';
import './checks.css';

export type ShownCheck = {
  name: string;
  mark: CheckMark;
  /** Says the mark in a word. */
  word: string | null;
  line: string | null;
  warnings?: readonly CaptureWarning[];
};

/** The checks that should be good before a meeting goes live. */
export function ChecksList({
  checks,
  saysWarnings,
  children,
}: {
  checks: readonly ShownCheck[];
  /** True if the warnings are shown here. A phone shows them at the top of the page. */
  saysWarnings: boolean;
  /** The last row, if it needs more than a line. */
  children?: ReactNode;
}): ReactElement {
  return (
    <ul>
      {checks.map((check) => (
        <li key={check.name} className="check">
          <CheckHead {...check} />
          {check.line && <p className="small">{check.line}</p>}
          {saysWarnings && <CaptureWarnings warnings={check.warnings ?? []} />}
        </li>
      ))}
      {children}
    </ul>
  );
}

export function CheckHead({
  name,
  mark,
  word,
}: Pick<ShownCheck, 'name' | 'mark' | 'word'>): ReactElement {
  return (
    <>
      <Mark mark={mark} />
      <span className="check__name">{name}</span>
      {word && (
        <span className="word" data-mark={mark}>
          {word}
        </span>
      )}
    </>
  );
}
