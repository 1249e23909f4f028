/*
 * Lets a person see and change the microphone in two steps: pick one from the list, then confirm
 * it. The confirmed input goes to `onChoose`, and the chooser then waits for `chosen` to change,
 * as it doesn't assume that the capture obeyed. If the time runs out, the wait is given up. The
 * rules for the choice are in `microphoneChoice.ts`, while this component keeps the value, draws
 * it and keeps the focus in place as parts appear and disappear.
 */
import {
  type ReactElement,
  type RefObject,
  useEffect,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { NO_INPUT } from '../../../protocol/captureProtocol.ts';
import type { DeviceKind } from '../../capture/deviceKind.ts';
import { realTimers } from '../../../tools/timers.ts';
import { Button, Choices } from '../../kit/index.ts';
import { SOUND_WORDS } from '../words/sound.ts';
import { choiceNow, giveUpWaiting, isListOpen, NOTHING_PICKED, pick } from './microphoneChoice.ts';

/**
 * How long a confirmed change may wait before it is given up.
 */
const CHANGED_WITHIN_MILLISECONDS = 5000;

export type MicrophoneChooserProps = {
  microphones: readonly { id: number; name: string }[];
  /** The microphone that the capture uses. If it isn't among those offered, it counts as none. */
  chosen: number | null;
  onChoose: (input: number) => void;
  deviceKind: DeviceKind;
};

export function MicrophoneChooser(props: MicrophoneChooserProps): ReactElement {
  const { microphones, onChoose, deviceKind } = props;
  const itself = { id: NO_INPUT, name: SOUND_WORDS.letThisDeviceChoose };
  // On a tablet the list starts with the entry that leaves the choice to the device. Elsewhere
  // only the named microphones are offered.
  const offered = deviceKind === 'tablet' ? [itself, ...microphones] : microphones;
  const chosenOne = offered.find(({ id }) => id === props.chosen) ?? null;
  // A chosen microphone that isn't offered becomes null here, so the rest of the code needn't
  // handle an id that has no entry.
  const now = { chosen: chosenOne?.id ?? null, offered: offered.map(({ id }) => id) };

  const [kept, setChoice] = useState(NOTHING_PICKED);
  const choice = choiceNow(kept, now);
  // Brings the kept choice into line during the render, before anything out of date is shown.
  // `choiceNow` must return the same object if nothing changed, or this would set the state
  // without end.
  if (choice !== kept) setChoice(choice);
  const isOpen = isListOpen(choice, now);
  useGivingUp(choice.isConfirmed, () => setChoice(giveUpWaiting(choice, now.chosen)));

  const label = useId();
  const area = useRef<HTMLDivElement>(null);
  // The text changes when the list opens or closes, or when the row with the button comes or goes,
  // for example from "false true" to "true true". That change is what makes the focus be looked at
  // again.
  const moveTheFocus = useFocusKeptIn(area, `${isOpen} ${chosenOne !== null}`);

  return (
    <div ref={area} className="field microphone" {...moveTheFocus.follow}>
      <span id={label} className="field__label">
        {SOUND_WORDS.microphone}
      </span>
      {chosenOne && (
        <div className="chosen">
          <span>{chosenOne.name}</span>
          <Button
            aria-expanded={isOpen}
            isDisabled={choice.isConfirmed}
            onPress={() => {
              // The button stays on the page when the list opens, so the focus isn't lost and has
              // to be sent to the list explicitly.
              if (!isOpen) moveTheFocus.toTheList();
              // Starting from `NOTHING_PICKED` drops a pick that wasn't confirmed, both on opening
              // and on keeping the present microphone.
              setChoice({ ...NOTHING_PICKED, openedOver: isOpen ? null : chosenOne.id });
            }}
          >
            <span className="either">
              <span data-hidden={isOpen || undefined}>{SOUND_WORDS.change}</span>
              <span data-hidden={!isOpen || undefined}>{SOUND_WORDS.keep}</span>
            </span>
          </Button>
        </div>
      )}
      {isOpen && (
        <Choices
          label={{ id: label }}
          choices={offered.map(({ id, name }) => ({ id: String(id), text: name }))}
          selected={asText(choice.picked ?? now.chosen)}
          onChange={(id) => setChoice(pick(choice, Number(id)))}
          isDisabled={choice.isConfirmed}
        />
      )}
      {choice.picked !== null && (
        <Confirming
          isPending={choice.isConfirmed}
          onConfirm={() => {
            // Marks the choice as confirmed, which locks the list and the buttons and starts the
            // wait.
            setChoice({ ...choice, isConfirmed: true });
            // The button is shown only with a pick, so the fallback is there for the type.
            onChoose(choice.picked ?? NO_INPUT);
          }}
        />
      )}
      {choice.stayedWith && <p role="status">{SOUND_WORDS.didNotChange}</p>}
    </div>
  );
}

/**
 * The second step: a button to use the pick, and a line that says whether the change is still to
 * be confirmed or is under way.
 */
function Confirming({
  isPending,
  onConfirm,
}: {
  isPending: boolean;
  onConfirm: () => void;
}): ReactElement {
  return (
    <>
      <div className="buttons">
        <Button variant="primary" isPending={isPending} onPress={onConfirm}>
          {SOUND_WORDS.use}
        </Button>
      </div>
      <p className="small" role="status">
        {isPending ? SOUND_WORDS.changing : SOUND_WORDS.notChangedYet}
      </p>
    </>
  );
}

/**
 * Starts the wait when `isWaiting` becomes true. What `after` returns serves as the effect's
 * cleanup, so the wait is dropped if the change arrives or the chooser goes away.
 */
function useGivingUp(isWaiting: boolean, giveUp: () => void): void {
  // The timer calls the newest `giveUp`, which sees the choice at that moment and not the one from
  // when the wait began.
  const giveUpNow = useEffectEvent(giveUp);
  useEffect(
    () =>
      isWaiting ? realTimers.after(CHANGED_WITHIN_MILLISECONDS, () => giveUpNow()) : undefined,
    [isWaiting],
  );
}

/**
 * When the list opens or closes, the element with the focus can disappear. The focus then moves
 * into the list or to the button that opens it, and never to the top of the page.
 */
function useFocusKeptIn(area: RefObject<HTMLElement | null>, shown: string) {
  // Refs, not state, as a change of focus needs no new drawing.
  const hasFocus = useRef(false);
  const goesToTheList = useRef(false);
  useLayoutEffect(() => {
    // The focus is lost if it was last noted inside the area but the active element is no longer
    // there. If the person had moved elsewhere, the blur has cleared the flag and their focus is
    // left alone.
    const isLost = hasFocus.current && !area.current?.contains(document.activeElement);
    if (!isLost && !goesToTheList.current) return;
    goesToTheList.current = false;
    const find = (what: string) => area.current?.querySelector<HTMLElement>(what);
    // Tries the selected entry first, then the first entry, and then the button if the list is
    // closed.
    (find('input:checked') ?? find('input') ?? find('button'))?.focus();
  }, [area, shown]);
  return {
    toTheList: () => void (goesToTheList.current = true),
    follow: {
      onFocus: () => void (hasFocus.current = true),
      onBlur: () => void (hasFocus.current = false),
    },
  };
}

/**
 * Keeps null as "none selected" and doesn't turn it into the text "null".
 */
function asText(id: number | null): string | null {
  return id === null ? null : String(id);
}
