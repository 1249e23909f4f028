/**
 * Reads H.264 pictures as RTMP carries them: the bodies of FLV's video tags. Five bytes say what
 * the body is, then come the decoder's configuration or a frame's NAL units with their lengths.
 * Some of this is only for a source of pictures, which the application does not have yet;
 * `videoSender.ts` says why.
 */
import { joinBytes, readUnsigned16 } from '../wire/bytes.ts';

/** What a decoder must know before a keyframe means anything to it. */
export type ParameterSets = {
  /** How many bytes the length in front of each NAL unit takes. */
  lengthBytes: number;
  sps: Uint8Array[];
  pps: Uint8Array[];
};

export const FLV_VIDEO_CODEC_AVC = 7;
const CODEC_BITS = 0x0f;
const FRAME_TYPE_SHIFT = 4;
const KEYFRAME = 1;

const AVC_SEQUENCE_HEADER = 0;
const AVC_FRAME = 1;
const BYTES_BEFORE_THE_DATA = 5;

const CONFIGURATION_VERSION = 1;
const SHORTEST_CONFIGURATION_BYTES = 7;

const NAL_TYPE_BITS = 0x1f;
const IDR_SLICE = 5;
const SPS = 7;
const PPS = 8;

function isAvc(body: Uint8Array): boolean {
  return (
    body.length >= BYTES_BEFORE_THE_DATA && ((body[0] ?? 0) & CODEC_BITS) === FLV_VIDEO_CODEC_AVC
  );
}

export function isSequenceHeader(body: Uint8Array): boolean {
  return isAvc(body) && body[1] === AVC_SEQUENCE_HEADER;
}

function isFrame(body: Uint8Array): boolean {
  return isAvc(body) && body[1] === AVC_FRAME;
}

export function isKeyframe(body: Uint8Array): boolean {
  return isFrame(body) && (body[0] ?? 0) >> FRAME_TYPE_SHIFT === KEYFRAME;
}

/** Null when the body is no sequence header or its record is cut short. */
export function parameterSetsOf(header: Uint8Array): ParameterSets | null {
  if (!isSequenceHeader(header)) return null;
  const record = header.subarray(BYTES_BEFORE_THE_DATA);
  if (record.length < SHORTEST_CONFIGURATION_BYTES || record[0] !== CONFIGURATION_VERSION) {
    return null;
  }
  const sps = unitsFrom(record, 6, (record[5] ?? 0) & 0x1f);
  const ppsCount = sps === null ? undefined : record[sps.end];
  if (sps === null || ppsCount === undefined) return null;
  const pps = unitsFrom(record, sps.end + 1, ppsCount);
  if (pps === null) return null;
  return { lengthBytes: ((record[4] ?? 0) & 0x03) + 1, sps: sps.units, pps: pps.units };
}

function unitsFrom(
  record: Uint8Array,
  from: number,
  count: number,
): { units: Uint8Array[]; end: number } | null {
  const units: Uint8Array[] = [];
  let at = from;
  while (units.length < count) {
    if (at + 2 > record.length) return null;
    const end = at + 2 + readUnsigned16(record, at);
    if (end > record.length) return null;
    units.push(record.subarray(at + 2, end));
    at = end;
  }
  return { units, end: at };
}

/** Null when the body is no frame or its units do not fit in it. */
export function nalTypesIn(frame: Uint8Array, lengthBytes: number): number[] | null {
  if (!isFrame(frame)) return null;
  const types: number[] = [];
  let at = BYTES_BEFORE_THE_DATA;
  while (at < frame.length) {
    const dataAt = at + lengthBytes;
    if (dataAt > frame.length) return null;
    const length = Buffer.from(frame.subarray(at, dataAt)).readUIntBE(0, lengthBytes);
    if (length === 0 || dataAt + length > frame.length) return null;
    types.push((frame[dataAt] ?? 0) & NAL_TYPE_BITS);
    at = dataAt + length;
  }
  return types;
}

export function carriesParameterSets(frame: Uint8Array, lengthBytes: number): boolean {
  const types = nalTypesIn(frame, lengthBytes);
  return types !== null && types.includes(SPS) && types.includes(PPS);
}

/** The frame with the sets in front of its units, when it is a keyframe that lacks them. */
export function withParameterSets(frame: Uint8Array, sets: ParameterSets): Uint8Array {
  const types = nalTypesIn(frame, sets.lengthBytes);
  if (types === null || !isKeyframe(frame) || !types.includes(IDR_SLICE)) return frame;
  if (carriesParameterSets(frame, sets.lengthBytes)) return frame;
  return joinBytes([
    frame.subarray(0, BYTES_BEFORE_THE_DATA),
    ...[...sets.sps, ...sets.pps].flatMap((unit) => [lengthIn(sets.lengthBytes, unit), unit]),
    frame.subarray(BYTES_BEFORE_THE_DATA),
  ]);
}

function lengthIn(lengthBytes: number, unit: Uint8Array): Uint8Array {
  const bytes = Buffer.alloc(lengthBytes);
  bytes.writeUIntBE(unit.length, 0, lengthBytes);
  return bytes;
}
