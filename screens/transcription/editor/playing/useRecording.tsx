/*
 * Joins the search for a meeting's recording with an audio player and gives the transcript one
 * value for both. The address that is found is the player's key, and the player's store says
 * whether playing has failed. Until there is both a recording and a player, `playFrom` is null.
 */
import { type ReactElement, useLayoutEffect, useRef } from 'react';
import { useController, useReading, useStore } from '../../../kit/index.ts';
import { useReadingAgain } from '../../useReadingAgain.ts';
import { findTheRecording } from './findTheRecording.ts';
import { createLinePlayer, type LinePlayer } from './linePlayer.ts';
import { lineStartInTheVersion } from './lineTimes.ts';
import type { OpenTranscriptProps, Playing } from '../openTranscript.ts';
import { useVorbelsSession } from '../../../vorbels/useVorbelsSession.ts';

const NO_PLAYER = { hasFailed: false };
/**
 * Lets `useStore` be called on each render, as hooks must be, even while there is no player.
 * `state` gives the same object each time, so nothing seems to change.
 */
const NOT_MADE_YET = { state: () => NO_PLAYER, subscribe: () => () => {} };

/**
 * Finds and plays the recording for a transcript on a screen of its own, once the meeting is over.
 */
export function useRecording(
  { meetingId, sessionProblem }: OpenTranscriptProps,
  isOver: boolean,
  reads: number,
): Playing {
  const session = useVorbelsSession();
  const { reading, readAgain } = useReading(async () => {
    if (!isOver) return null;
    try {
      return await findTheRecording(session, meetingId);
    } catch (failure) {
      // Thrown again after it is reported, so that the reading fails too and doesn't count as
      // loaded.
      sessionProblem(failure);
      throw failure;
    }
  }, String(isOver));
  useReadingAgain(readAgain, reads);

  const found = reading.read === 'loaded' ? reading.value : null;
  const address = found?.address ?? null;
  const player = useController(() => createLinePlayer(new Audio(), address), address ?? '');
  const { hasFailed } = useStore(player ?? NOT_MADE_YET);
  if (found === null || player === null) {
    // A meeting that isn't over reads as null, which is loaded, and so gives 'none'. Other states
    // of the reading are passed on as they are.
    const none = reading.read === 'loaded' ? 'none' : reading.read;
    return { recording: none, kept: null, playFrom: null };
  }
  const { kept } = found;
  return {
    recording: 'found',
    kept,
    playFrom: (line) => player.playFrom(lineStartInTheVersion(line, kept)),
    player: <MovingPlayer player={player} />,
    hasFailed,
  };
}

/** Shows the one player below whichever line is selected. */
function MovingPlayer({ player }: { player: LinePlayer }): ReactElement {
  const place = useRef<HTMLDivElement>(null);
  // The element belongs to the player, not to React. It is moved into this div before the browser
  // paints, so the same element goes along when the div is made under another line.
  useLayoutEffect(() => place.current?.replaceChildren(player.element), [player]);
  return <div ref={place} className="line__player" />;
}
