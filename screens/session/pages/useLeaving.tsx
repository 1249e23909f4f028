import { type ReactElement, useCallback, useEffect, useEffectEvent, useState } from 'react';
import { Button, ModalDialog, useWorkUnsaved } from '../../kit/index.ts';
import { isWorkUnsaved } from '../../kit/updates/holdTheUpdate.ts';

type Why = 'pressed' | 'theBroadcast';
type Asked = { leave: () => void; why: Why };

const WORDS: Readonly<Record<Why, { title: string; yes: string }>> = {
  pressed: { title: 'Leave this page without saving?', yes: 'Leave without saving' },
  theBroadcast: { title: 'The broadcast needs you', yes: 'Open Broadcast without saving' },
};

/** Asks people before they leave a page with unsaved work. */
export function useLeaving(): {
  /**
   * False when there is unsaved work. The person is then asked, and `leave` is called if they
   * agree.
   */
  mayLeave: (leave: () => void) => boolean;
  /** Changes the question's words when it was not the person who asked for another page. */
  sayWhy: (why: Why) => void;
  question: ReactElement | null;
} {
  const [asked, setAsked] = useState<Asked | null>(null);
  const mayLeave = useCallback((leave: () => void) => {
    if (!isWorkUnsaved()) return true;
    setAsked({ leave, why: 'pressed' });
    return false;
  }, []);
  const sayWhy = useCallback((why: Why) => setAsked((before) => before && { ...before, why }), []);
  const question = asked && <Question {...asked} onAnswered={() => setAsked(null)} />;
  return { mayLeave, sayWhy, question };
}

function Question({ leave, why, onAnswered }: Asked & { onAnswered: () => void }): ReactElement {
  const { title, yes } = WORDS[why];
  const isUnsaved = useWorkUnsaved();
  const endIt = useEffectEvent(() => {
    onAnswered();
    if (why === 'theBroadcast') leave();
  });
  // A save ended while the question was open, so there is nothing left to ask. The page says how
  // the save went.
  useEffect(() => {
    if (!isUnsaved) endIt();
  }, [isUnsaved]);
  return (
    <ModalDialog title={title} onClose={onAnswered}>
      <p>What you have changed here is not saved.</p>
      <div className="buttons">
        <Button onPress={onAnswered}>Stay here</Button>
        <Button
          variant="primary"
          onPress={() => {
            onAnswered();
            leave();
          }}
        >
          {yes}
        </Button>
      </div>
    </ModalDialog>
  );
}
