import { SAMPLE_RATE, SAMPLES_IN_A_FRAME } from '../../../shared/sound/soundFormat.ts';
import type { BroadcastCoreStatus } from '../../core/broadcastCoreParts.ts';
import type { HostBroadcast } from './hostBroadcast.ts';
import { partsInDoubt } from './lastSleep.ts';

const FRAMES_IN_A_MINUTE = (60 * SAMPLE_RATE) / SAMPLES_IN_A_FRAME;

/**
 * After a long sleep the room isn't recorded, but the last parts may hold moments from either side of
 * it. Kept in a recording that ends there, they would lengthen it by hours of silence.
 */
export function momentsBesideALongSleep(
  { recordingTheRoom, sleep }: HostBroadcast,
  { recording }: BroadcastCoreStatus,
): readonly string[] {
  if (recordingTheRoom) return [];
  const inDoubt = partsInDoubt(sleep) ?? [];
  const longer = (recording?.parts ?? [])
    .filter(({ frames }) => frames >= FRAMES_IN_A_MINUTE)
    .map(({ fileName }) => fileName);
  return inDoubt.slice(inDoubt.findLastIndex((file) => longer.includes(file)) + 1);
}
