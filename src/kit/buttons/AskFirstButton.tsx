import { type ReactElement, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { useFocusFollowing } from '../state/useFocusFollowing.ts';
import { settlingClass, useSettling } from '../state/useSettling.ts';
import { Button } from './Button.tsx';

export type AskFirstButtonProps = {
  /** The button's text, and its spoken name where that is longer. */
  ask: string;
  askLabel?: string;
  variant?: 'danger' | 'quiet';
  size?: 'live';
  isDisabled?: boolean;
  question: string;
  yes: string;
  no: string;
  onYes: () => void;
  onNo?: () => void;
  /** A second yes. */
  otherYes?: string;
  onOtherYes?: () => void;
  /** The answer is being carried out. */
  isPending?: boolean;
  /** For a caller that decides itself when it is asked: `onAsk` is told of the press instead. */
  alreadyAsked?: boolean;
  onAsk?: () => void;
  onAskingChange?: (isAsking: boolean) => void;
};

/** A button that gives way to a question. A yes leaves the question open: the caller's work closes it. */
export function AskFirstButton(props: AskFirstButtonProps): ReactElement {
  const { isDisabled = false, isPending = false, alreadyAsked = false } = props;
  const [wasPressed, setWasPressed] = useState(false);
  const [otherPressed, setOtherPressed] = useState(false);
  const isAsking = wasPressed || alreadyAsked;
  const isSettling = useSettling(isAsking);
  const { askButton, question } = useFocusFollowing(isAsking);
  useTellOfChanges(isAsking, props.onAskingChange);

  if (!isAsking) {
    return (
      <Button
        ref={askButton}
        {...(props.variant && { variant: props.variant })}
        {...(props.size && { size: props.size })}
        {...(props.askLabel && { 'aria-label': props.askLabel })}
        isDisabled={isDisabled}
        onPress={() => (props.onAsk ? props.onAsk() : setWasPressed(true))}
      >
        {props.ask}
      </Button>
    );
  }
  return (
    <div className={settlingClass(isSettling, 'ask')}>
      <p ref={question} className="ask__question" role="alert" tabIndex={-1}>
        {props.question}
      </p>
      <div className="buttons">
        <Button
          variant="primary"
          isPending={isPending && !otherPressed}
          isDisabled={isDisabled || (isPending && otherPressed)}
          onPress={() => {
            setOtherPressed(false);
            props.onYes();
          }}
        >
          {props.yes}
        </Button>
        <Button
          isDisabled={isPending}
          onPress={() => {
            setWasPressed(false);
            props.onNo?.();
          }}
        >
          {props.no}
        </Button>
        {props.otherYes && (
          <Button
            isPending={isPending && otherPressed}
            isDisabled={isDisabled || (isPending && !otherPressed)}
            onPress={() => {
              setOtherPressed(true);
              props.onOtherYes?.();
            }}
          >
            {props.otherYes}
          </Button>
        )}
      </div>
    </div>
  );
}

function useTellOfChanges(
  isAsking: boolean,
  tell: ((isAsking: boolean) => void) | undefined,
): void {
  const told = useRef(false);
  const tellNow = useEffectEvent((now: boolean) => {
    if (told.current === now) return;
    told.current = now;
    tell?.(now);
  });
  useLayoutEffect(() => tellNow(isAsking), [isAsking]);
  // A question that goes away with its screen is no longer asked.
  useLayoutEffect(() => () => tellNow(false), []);
}
