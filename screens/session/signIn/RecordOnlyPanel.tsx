/*
 * Lets an officer record a meeting on the device itself, where the device has a native capture.
 * The council comes from the caller, from the list of councils the device knows, or from a typed
 * name, and record settles which before it calls the capture. The list is read only when the
 * caller gives no council. Refusals and failures end up in one message above the button.
 */
import { type ReactElement, useEffect, useState } from 'react';
import { isACouncilName } from '../../../protocol/captureProtocol.ts';
import type { DeviceCapture } from '../../capture/deviceCapture.ts';
import { nativeCapture } from '../../capture/nativeCapture.ts';
import { readKnownCouncils, readLastCouncil } from '../../device/storage/councils.ts';
import { Button, Choices, FormMessage, useAction } from '../../kit/index.ts';
import { CouncilField } from './SignInFields.tsx';
import { councilFromText } from './signInRules.ts';

/** The choice to type another council. Its spaces keep it apart from every council's short name. */
const ANOTHER = 'another council, typed by hand';

export type RecordOnlyPanelProps = {
  /** The council to record for. With null, the officer is asked. */
  council: string | null;
};

/** Offers to record a meeting while vorbels does not answer. */
export function RecordOnlyPanel(props: RecordOnlyPanelProps): ReactElement | null {
  // Without a native capture nothing is shown. The hooks are in Panel, so they run only when there
  // is a capture to use.
  const capture = nativeCapture();
  return capture && <Panel {...props} capture={capture} />;
}

function Panel({
  council,
  capture,
}: RecordOnlyPanelProps & { capture: DeviceCapture }): ReactElement {
  const known = useKnownCouncils(council === null);
  const [chosen, setChosen] = useState<string | null>(null);
  const [typed, setTyped] = useState('');
  const [failure, setFailure] = useState<string | null>(null);
  const { running, run } = useAction();
  // Worked out on each render, so the first known council is selected as soon as the list is read,
  // and a choice the officer has made stays. An empty list leads to ANOTHER, and so to the field
  // for typing.
  const choice = chosen ?? known?.[0] ?? ANOTHER;

  async function record(): Promise<void> {
    setFailure(null);
    // A council from the caller wins over the choice. Typed text passes through councilFromText,
    // which gives null for "fern combe" or an empty field, and then nothing is recorded.
    const recordedFor = council ?? (choice === ANOTHER ? councilFromText(typed) : choice);
    if (recordedFor === null) {
      setFailure(
        "That is not a council's short name: letters and figures only, such as ferncombe.",
      );
      return;
    }
    try {
      await capture.recordOnly(recordedFor);
    } catch (error) {
      setFailure(whyItFailed(capture, error));
    }
  }

  return (
    <div className="form form--near now">
      <p>
        Ondraval is not answering, so a meeting cannot be broadcast. This device can record it now.
        Nobody hears it. It is sent once Ondraval answers and someone chooses the meeting it is of.
      </p>
      {council !== null && <p>It is recorded for {council}.</p>}
      {known && (
        <Choices
          label="Which council is it for?"
          choices={[
            ...known.map((name) => ({ id: name, text: name })),
            { id: ANOTHER, text: 'Another council' },
          ]}
          selected={choice}
          onChange={setChosen}
        />
      )}
      {known && choice === ANOTHER && <CouncilField value={typed} onChange={setTyped} />}
      <FormMessage message={failure} />
      <Button isPending={running !== null} onPress={() => run(record)}>
        Record a meeting now
      </Button>
    </div>
  );
}

/** The councils that this device knows, or null until they are read. */
function useKnownCouncils(areAsked: boolean): string[] | null {
  const [councils, setCouncils] = useState<string[] | null>(null);
  useEffect(() => {
    // Turns false when the panel goes away or areAsked changes, so that a late read does not set
    // the list.
    let isWanted = areAsked;
    async function read(): Promise<void> {
      // Each read has its own fallback. Otherwise one failure would reject both, and the list
      // would stay null.
      const [last, known] = await Promise.all([
        readLastCouncil().catch(() => ''),
        readKnownCouncils().catch(() => []),
      ]);
      // The last council comes first and so becomes the one selected. The Set keeps the first of
      // two equal names: last "b" with known "a" and "b" gives "b", "a".
      if (isWanted) setCouncils([...new Set([last, ...known])].filter(isACouncilName));
    }
    if (areAsked) void read();
    return () => void (isWanted = false);
  }, [areAsked]);
  return councils;
}

function whyItFailed({ refusalsAreForTheOfficer }: DeviceCapture, error: unknown): string {
  // The error's own words are shown only if the capture says they are meant for the officer. An
  // empty message counts as none and gives the general sentence.
  const isForTheOfficer = refusalsAreForTheOfficer && error instanceof Error && error.message;
  return isForTheOfficer
    ? error.message
    : 'This device could not start recording. Close other apps, then try again.';
}
