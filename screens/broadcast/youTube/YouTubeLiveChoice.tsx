/*
 * Draws the switch that decides whether the meeting also goes live on YouTube, and the choice of
 * who can see it there. Both show the values in `choice` and hand changes back through its `setOn`
 * and `setPrivacy`, so nothing is kept here. Once the live record has something to tell, both
 * controls are locked and its sentence appears under the switch, unless a change or a problem has
 * to be told first.
 */
import type { ReactElement } from 'react';
import {
  PRIVACY_IN_WORDS,
  YOUTUBE_PRIVACIES,
  type YouTubePrivacy,
} from '../../vorbels/meetings/youTube.ts';
import { Choices, Switch } from '../../kit/index.ts';
import { MESSAGE_TELLING } from '../words/switches.ts';
import { YOUTUBE_LIVE_WORDS } from '../words/youTubeLive.ts';
import { youTubeLiveEndedSentence, youTubeLiveSentence } from './liveRecord.ts';
import type { YouTubeLiveChosen } from './useYouTubeLive.ts';

const WORDS = YOUTUBE_LIVE_WORDS;
const PRIVACIES = YOUTUBE_PRIVACIES.map((privacy) => ({
  id: privacy,
  text: PRIVACY_IN_WORDS[privacy],
}));

export type YouTubeLiveChoiceProps = {
  choice: YouTubeLiveChosen;
  isLocked: boolean;
  /** Null while the setting isn't known. */
  publicBroadcast: boolean | null;
};

export function YouTubeLiveChoice(props: YouTubeLiveChoiceProps): ReactElement {
  const { choice, isLocked } = props;
  const { on, privacy, changing, problem, live } = choice;
  const ended = youTubeLiveEndedSentence(live);
  // A record that ended or failed without a sentence still locks the controls, because `ended`
  // comes from its state.
  const isReadOnly =
    isLocked || changing || on === null || (ended ?? youTubeLiveSentence(live)) !== null;
  return (
    <div>
      <Switch
        label={WORDS.live}
        description={ended === null && WORDS.explained}
        isSelected={on === true && ended === null}
        onChange={choice.setOn}
        isReadOnly={isReadOnly}
        status={statusOf(props, ended)}
        hasFailed={!changing && problem !== null}
      />
      <Choices
        label={WORDS.whoCanSeeIt}
        choices={PRIVACIES}
        selected={privacy}
        onChange={(id) => choice.setPrivacy(id as YouTubePrivacy)}
        isDisabled={isReadOnly}
        across
      />
    </div>
  );
}

/**
 * The first case that applies wins, so a change under way hides an older problem, and a problem
 * hides the record. Public broadcast must be plainly false for its line, as null only means not
 * known.
 */
function statusOf({ choice, publicBroadcast }: YouTubeLiveChoiceProps, ended: string | null) {
  const { offered, on, changing, problem, live } = choice;
  if (changing) return MESSAGE_TELLING;
  if (problem !== null) return problem;
  if (ended !== null) return <strong>{ended}</strong>;
  const sentence = youTubeLiveSentence(live);
  if (sentence !== null) return sentence;
  if (on === null && offered) return WORDS.notSaid;
  return on && publicBroadcast === false ? WORDS.publicIsOff : null;
}
