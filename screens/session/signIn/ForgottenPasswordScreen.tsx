/*
 * Asks for a password code and then shows the answer in place of the form. The council and email
 * start from what was typed before and go back to the caller with the Back button, so nobody has
 * to type them twice. Whether an answer has come decides which of the two views is shown; a
 * failure keeps the form and its text.
 */
import { type ReactElement, useEffect, useRef, useState } from 'react';
import { Button, Form, FormMessage, Screen, useAction } from '../../kit/index.ts';
import { messageOf } from '../../vorbels/client/vorbelsError.ts';
import type { Typed } from '../state/appSession.ts';
import { CouncilField, EmailField } from './SignInFields.tsx';

export type ForgottenPasswordScreenProps = {
  lastCouncil: string;
  typed: Typed | null;
  /** Gives the sentence that vorbels answers with. */
  ask: (council: string, email: string) => Promise<string>;
  onHaveACode: () => void;
  onBack: (typed: Typed) => void;
};

export function ForgottenPasswordScreen(props: ForgottenPasswordScreenProps): ReactElement {
  // The last council is used only when nothing was handed over. A council field that was handed
  // over empty stays empty, as ?? does not replace an empty string.
  const [council, setCouncil] = useState(props.typed?.council ?? props.lastCouncil);
  const [email, setEmail] = useState(props.typed?.email ?? '');
  // The answer is kept with the text it belongs to, so Back returns what was asked about.
  const [answered, setAnswered] = useState<{ answer: string; sent: Typed } | null>(null);
  const [failure, setFailure] = useState<string | null>(null);
  const { running, run } = useAction();
  const isAsking = running !== null;

  async function ask(): Promise<void> {
    setFailure(null);
    try {
      // Only the request gets the tidied text. For " Ferncombe " it asks about "ferncombe", while
      // the text kept for Back is still " Ferncombe ". The email keeps its capitals.
      const answer = await props.ask(council.trim().toLowerCase(), email.trim());
      setAnswered({ answer, sent: { council, email } });
    } catch (error) {
      setFailure(messageOf(error));
    }
  }

  return (
    <Screen
      alone
      title="Forgotten your password?"
      footer={
        <Button variant="quiet" onPress={() => props.onBack(answered?.sent ?? { council, email })}>
          Back to sign in
        </Button>
      }
    >
      {answered === null ? (
        <div className="form">
          <p>
            Say which council you sign in to and your email. If you have joined, a code to choose a
            new password comes by email, and works for an hour.
          </p>
          <Form onSend={() => run(ask)}>
            <CouncilField value={council} onChange={setCouncil} />
            <EmailField value={email} onChange={setEmail} />
            <FormMessage message={failure} />
            <Button type="submit" variant="primary" isPending={isAsking}>
              {isAsking ? 'Asking…' : 'Send me a code'}
            </Button>
          </Form>
        </div>
      ) : (
        <Answered answer={answered.answer} onHaveACode={props.onHaveACode} />
      )}
    </Screen>
  );
}

function Answered({
  answer,
  onHaveACode,
}: {
  answer: string;
  onHaveACode: () => void;
}): ReactElement {
  const notice = useRef<HTMLParagraphElement>(null);
  // The form, with the button that was pressed, has just gone from the page, so focus moves to the
  // answer. The paragraph can take it only because of its tabIndex of -1. The empty list makes
  // this happen once, when the answer appears.
  useEffect(() => notice.current?.focus(), []);
  return (
    <div className="form">
      <p ref={notice} className="notice" role="status" tabIndex={-1}>
        {answer}
      </p>
      <p>
        Nothing after a few minutes? Check your junk mail, or ask an Admin at your council to send
        you a reset.
      </p>
      <Button variant="primary" onPress={onHaveACode}>
        I have a code
      </Button>
    </div>
  );
}
