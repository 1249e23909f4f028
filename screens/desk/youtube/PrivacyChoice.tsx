import type { ReactElement } from 'react';
import { Choices } from '../../kit/index.ts';
import {
  YOUTUBE_PRIVACIES,
  type YouTubePrivacy,
  PRIVACY_IN_WORDS,
} from '../../vorbels/meetings/youTube.ts';
import { PRIVACY_EXPLAINED, YOUTUBE_WORDS } from './youTubeWords.ts';

const CHOICES = YOUTUBE_PRIVACIES.map((privacy) => ({
  id: privacy,
  text: `${PRIVACY_IN_WORDS[privacy]}: ${PRIVACY_EXPLAINED[privacy]}`,
}));

export type PrivacyChoiceProps = {
  chosen: YouTubePrivacy;
  onChoose: (privacy: YouTubePrivacy) => void;
  isDisabled?: boolean;
};

export function PrivacyChoice({ chosen, onChoose, isDisabled }: PrivacyChoiceProps): ReactElement {
  return (
    <Choices
      label={YOUTUBE_WORDS.whoCanSeeIt}
      choices={CHOICES}
      selected={chosen}
      onChange={(id) => onChoose(id as YouTubePrivacy)}
      isDisabled={isDisabled ?? false}
    />
  );
}
