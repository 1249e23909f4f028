import { type FormEvent, type ReactElement, useState } from 'react';
import { Button, TextField, useUnsavedWork } from '../../kit/index.ts';
import { type KeyTerm, whatIsWrongWithAKeyTerm } from './keyTerms.ts';

export type KeyTermAdderProps = {
  listed: readonly KeyTerm[];
  isDisabled: boolean;
  onAdd: (term: string) => void;
};

export function KeyTermAdder({ listed, isDisabled, onAdd }: KeyTermAdderProps): ReactElement {
  const [text, setText] = useState('');
  const [problem, setProblem] = useState<string | null>(null);
  useUnsavedWork(text.trim() !== '');

  function add(event: FormEvent): void {
    event.preventDefault();
    const term = text.trim();
    const wrong = whatIsWrongWithAKeyTerm(term, listed);
    setProblem(wrong);
    if (wrong !== null) return;
    onAdd(term);
    setText('');
  }

  return (
    <form className="term-adder" onSubmit={add} noValidate>
      <TextField
        label="A new key term"
        autoComplete="off"
        validationBehavior="aria"
        value={text}
        onChange={(typed) => {
          setText(typed);
          setProblem(null);
        }}
        errorMessage={problem}
        isDisabled={isDisabled}
        button={
          <Button type="submit" isDisabled={isDisabled}>
            Add the key term
          </Button>
        }
      />
    </form>
  );
}
