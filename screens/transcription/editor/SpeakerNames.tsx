import { type ReactElement, useId } from 'react';
import { Button, OutcomeSaid } from '../../kit/index.ts';
import { areNamesChanged, nameOf, speakersOf } from './editedTranscript.ts';
import { SpeakerChoice } from './SpeakerChoice.tsx';
import type { TranscriptProps } from './openTranscript.ts';

export function SpeakerNames({ editor, state, loaded }: TranscriptProps): ReactElement {
  const heading = useId();
  const { working, outcome } = state;
  const isSaving = working?.what === 'names';
  return (
    <section className="form" aria-labelledby={heading}>
      <div>
        <h2 id={heading}>Speakers in this meeting</h2>
        <p className="small">Choose a councillor, or type any name.</p>
      </div>
      {speakersOf(loaded.transcript).map((speaker) => (
        <SpeakerChoice
          key={speaker}
          speaker={speaker}
          name={nameOf(speaker, loaded.transcript.speakerNames, loaded.typedNames)}
          roster={loaded.roster}
          isDisabled={isSaving}
          onChange={editor.typeAName}
        />
      ))}
      <Button
        isPending={isSaving}
        isDisabled={!isSaving && (!areNamesChanged(loaded) || working !== null)}
        onPress={editor.saveTheNames}
      >
        Save the speakers' names
      </Button>
      {outcome?.change?.what === 'names' && <OutcomeSaid outcome={outcome} />}
    </section>
  );
}
