import type { ReactElement } from 'react';
import { whyThisBrowserCannotCapture } from '../../capture/browserSupport.ts';
import { isTeamsView } from '../../device/view.ts';
import { CANNOT_BROADCAST_WORDS as WORDS } from '../words/page.ts';

export function CannotBroadcast(): ReactElement {
  return <p className="parts__lead">{whyInWords()}</p>;
}

function whyInWords(): string {
  if (isTeamsView()) return WORDS.inTeams;
  return whyThisBrowserCannotCapture(window) === 'phoneOrTablet'
    ? WORDS.onAPhoneOrTablet
    : WORDS.inThisBrowser;
}
