import { memo, type ReactElement, useRef } from 'react';
import { ComboBox } from 'react-aria-components/ComboBox';
import { Input } from 'react-aria-components/Input';
import { Label } from 'react-aria-components/Label';
import { ListBox, ListBoxItem } from 'react-aria-components/ListBox';
import { Popover } from 'react-aria-components/Popover';
import '../../kit/fields/fields.css';
import '../../kit/fields/options.css';
import { Photo } from '../../kit/index.ts';
import type { TranscriptionRosterMember } from '../client/records.ts';
import { councillorNamed } from './editedTranscript.ts';

export type SpeakerChoiceProps = {
  /** The speaker's number, counted from 0. */
  speaker: number;
  /** The name as it is being typed. */
  name: string;
  roster: readonly TranscriptionRosterMember[];
  isDisabled: boolean;
  onChange: (speaker: number, name: string) => void;
};

/**
 * The field for one speaker's name: a councillor's, or any other that is typed. It isn't drawn
 * again while somebody types in a line.
 */
export const SpeakerChoice = memo(function SpeakerChoice(props: SpeakerChoiceProps): ReactElement {
  const { speaker, name, roster, isDisabled, onChange } = props;
  const field = useRef<HTMLDivElement>(null);
  const chosen = councillorNamed(name, roster);
  return (
    <ComboBox
      className="field"
      allowsCustomValue
      menuTrigger="focus"
      defaultItems={roster}
      inputValue={name}
      onInputChange={(typed) => onChange(speaker, typed)}
      isDisabled={isDisabled}
    >
      <Label className="field__label">{`Speaker ${speaker + 1}`}</Label>
      <div ref={field} className="speaker">
        <Photo address={chosen?.photo ?? null} />
        <Input
          className="input"
          placeholder="Not named"
          // The old name is selected, so that typing replaces it.
          onFocus={({ currentTarget }) => currentTarget.select()}
        />
      </div>
      <Popover className="options speaker__options" triggerRef={field} offset={4}>
        <ListBox<TranscriptionRosterMember>>
          {(member) => (
            <ListBoxItem id={member.id} className="option" textValue={member.name}>
              <Photo address={member.photo} />
              <span>
                <b>{member.name}</b>
                <span className="small">
                  {[member.party, member.ward].filter(Boolean).join(', ')}
                </span>
              </span>
            </ListBoxItem>
          )}
        </ListBox>
      </Popover>
    </ComboBox>
  );
});
