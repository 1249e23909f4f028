/** AMF0, the form in which RTMP's commands and metadata carry their values. */
import {
  joinBytes,
  readUnsigned16,
  readUnsigned32,
  unsigned16,
  unsigned32,
} from '../wire/bytes.ts';

/** `undefined` is a value of its own here, apart from null. */
export type Amf0Value = number | boolean | string | null | undefined | Amf0Value[] | Amf0Object;

/** The two kinds differ only in their bytes. Properties keep their order. */
export type Amf0Object = { type: 'object' | 'ecmaArray'; properties: Map<string, Amf0Value> };

/**
 * When refused is null, the values cover the whole input.
 */
export type Amf0Reading = {
  /** The values read whole, whatever stopped the reading after them. */
  values: Amf0Value[];
  /** Why reading stopped before the end. */
  refused: string | null;
};

/**
 * A value begins with one of these bytes, which tells how to read what follows. Writer and reader
 * share them. The end marker is the exception: it stands after an empty property name, not before
 * a value.
 */
const NUMBER_MARKER = 0x00;
const BOOLEAN_MARKER = 0x01;
const STRING_MARKER = 0x02;
const OBJECT_MARKER = 0x03;
const NULL_MARKER = 0x05;
const UNDEFINED_MARKER = 0x06;
const ECMA_ARRAY_MARKER = 0x08;
const OBJECT_END_MARKER = 0x09;
const STRICT_ARRAY_MARKER = 0x0a;
const LONG_STRING_MARKER = 0x0c;

const BYTES_IN_A_NUMBER = 8;
const LONGEST_SHORT_STRING_BYTES = 0xffff;
const LONGEST_LONG_STRING_BYTES = 0xffffffff;
/** Bounds the stack that a server's bytes can take. */
const DEEPEST_NESTING = 16;

/**
 * Object.entries puts names that look like whole numbers first, so { b: 1, 2: 1 } is written with
 * 2 before b. Where such an order matters, the Map has to be built directly.
 */
export function amf0Object(properties: Record<string, Amf0Value>): Amf0Object {
  return { type: 'object', properties: new Map(Object.entries(properties)) };
}

export function amf0EcmaArray(properties: Record<string, Amf0Value>): Amf0Object {
  return { type: 'ecmaArray', properties: new Map(Object.entries(properties)) };
}

/**
 * typeof also says "object" for null and for arrays, so both are ruled out by hand.
 */
export function isAmf0Object(value: Amf0Value): value is Amf0Object {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/**
 * Unlike the reading, this can throw: on a text that is too long, or a property name that is empty
 * or too long.
 */
export function encodeAmf0(values: readonly Amf0Value[]): Uint8Array {
  const pieces: Uint8Array[] = [];
  for (const value of values) writeValue(value, pieces);
  return joinBytes(pieces);
}

function writeValue(value: Amf0Value, pieces: Uint8Array[]): void {
  if (value === null) {
    pieces.push(Uint8Array.of(NULL_MARKER));
  } else if (value === undefined) {
    pieces.push(Uint8Array.of(UNDEFINED_MARKER));
  } else if (typeof value === 'number') {
    // The memory comes unfilled, but all 9 bytes are written: the marker at 0 and the number at 1
    // to 8.
    const bytes = Buffer.allocUnsafe(1 + BYTES_IN_A_NUMBER);
    bytes[0] = NUMBER_MARKER;
    bytes.writeDoubleBE(value, 1);
    pieces.push(bytes);
  } else if (typeof value === 'boolean') {
    pieces.push(Uint8Array.of(BOOLEAN_MARKER, value ? 1 : 0));
  } else if (typeof value === 'string') {
    writeText(value, pieces);
  } else if (Array.isArray(value)) {
    // A strict array has no end marker, so the reader relies on this count alone.
    pieces.push(Uint8Array.of(STRICT_ARRAY_MARKER), unsigned32(value.length));
    for (const member of value) writeValue(member, pieces);
  } else {
    // After its marker and count an ECMA array is written just as an object is. One holding a:
    // true becomes 08, 00 00 00 01, 00 01 61, 01 01, 00 00 09.
    if (value.type === 'ecmaArray') {
      pieces.push(Uint8Array.of(ECMA_ARRAY_MARKER), unsigned32(value.properties.size));
    } else {
      pieces.push(Uint8Array.of(OBJECT_MARKER));
    }
    writeProperties(value.properties, pieces);
  }
}

function writeText(text: string, pieces: Uint8Array[]): void {
  // Lengths are counted in UTF-8 bytes, not characters: "é" is one character and two bytes. A text
  // of 65,535 bytes still takes the short form, one of 65,536 the long.
  const bytes = Buffer.from(text);
  if (bytes.length > LONGEST_LONG_STRING_BYTES) {
    throw new Error(`a string of ${bytes.length} bytes is too long for AMF0`);
  }
  if (bytes.length > LONGEST_SHORT_STRING_BYTES) {
    pieces.push(Uint8Array.of(LONG_STRING_MARKER), unsigned32(bytes.length), bytes);
  } else {
    pieces.push(Uint8Array.of(STRING_MARKER), unsigned16(bytes.length), bytes);
  }
}

function writeProperties(properties: Map<string, Amf0Value>, pieces: Uint8Array[]): void {
  for (const [name, value] of properties) {
    const bytes = Buffer.from(name);
    // No name may be empty: that is the sign of the end.
    if (bytes.length === 0 || bytes.length > LONGEST_SHORT_STRING_BYTES) {
      throw new Error(`a property name of ${bytes.length} bytes cannot be written in AMF0`);
    }
    pieces.push(unsigned16(bytes.length), bytes);
    writeValue(value, pieces);
  }
  pieces.push(Uint8Array.of(0, 0, OBJECT_END_MARKER));
}

/**
 * Sets this reader's own refusals apart from other errors: decodeAmf0 turns the former into a
 * reason and passes the latter on.
 */
class Refused extends Error {}

/** Never throws, whatever a server sent. */
export function decodeAmf0(given: Uint8Array): Amf0Reading {
  // A view of the same memory, not a copy. The offset is needed because the given bytes may be a
  // slice of a larger buffer.
  const bytes = Buffer.from(given.buffer, given.byteOffset, given.length);
  const values: Amf0Value[] = [];
  let at = 0;

  /** Moves past the next bytes, once it is sure that they are there, and gives where they begin. */
  function take(count: number): number {
    const from = at;
    // Checked before anything is read, so a text that claims 4 GB in a short message is refused
    // without memory being set aside for it.
    if (count > bytes.length - from) throw new Refused(`AMF0 cut short at byte ${bytes.length}`);
    at += count;
    return from;
  }
  const takeByte = () => bytes[take(1)] ?? 0;
  const takeUnsigned16 = () => readUnsigned16(bytes, take(2));
  const takeUnsigned32 = () => readUnsigned32(bytes, take(4));
  function takeText(length: number): string {
    // take has moved the shared position on, so the text lies between from and at.
    const from = take(length);
    return bytes.toString('utf8', from, at);
  }

  // Values at the top have depth 1 and members one more than their holder, so 16 levels are read
  // and a 17th is refused.
  function readValue(depth: number): Amf0Value {
    if (depth > DEEPEST_NESTING) throw new Refused(`AMF0 nested deeper than ${DEEPEST_NESTING}`);
    const marker = takeByte();
    switch (marker) {
      case NUMBER_MARKER:
        return bytes.readDoubleBE(take(BYTES_IN_A_NUMBER));
      case BOOLEAN_MARKER:
        return takeByte() !== 0;
      case STRING_MARKER:
        return takeText(takeUnsigned16());
      case LONG_STRING_MARKER:
        return takeText(takeUnsigned32());
      case NULL_MARKER:
        return null;
      case UNDEFINED_MARKER:
        return undefined;
      case OBJECT_MARKER:
        return { type: 'object', properties: readProperties(depth) };
      case ECMA_ARRAY_MARKER:
        // Servers count wrongly, and the end marker tells the end.
        takeUnsigned32();
        return { type: 'ecmaArray', properties: readProperties(depth) };
      case STRICT_ARRAY_MARKER: {
        const list: Amf0Value[] = [];
        // The count is not trusted for setting memory aside. If it is too large the bytes run out
        // and take refuses, as every value uses at least its marker byte.
        for (let left = takeUnsigned32(); left > 0; left -= 1) list.push(readValue(depth + 1));
        return list;
      }
      default:
        // An unknown type has no known length, so it cannot be skipped and the reading ends here.
        throw new Refused(`AMF0 type 0x${marker.toString(16).padStart(2, '0')} is not read here`);
    }
  }

  function readProperties(depth: number): Map<string, Amf0Value> {
    const properties = new Map<string, Amf0Value>();
    for (;;) {
      const nameLength = takeUnsigned16();
      if (nameLength === 0) {
        if (takeByte() === OBJECT_END_MARKER) return properties;
        throw new Refused('an AMF0 object has an empty property name that is not its end');
      }
      const name = takeText(nameLength);
      // When a name comes twice the later value wins, but keeps the place of the first.
      properties.set(name, readValue(depth + 1));
    }
  }

  try {
    // A value is added once it has been read whole. The bytes 05 02 00 05 61 give [null] and "AMF0
    // cut short at byte 5": the text promises 5 bytes and has 1.
    while (at < bytes.length) values.push(readValue(1));
    return { values, refused: null };
  } catch (error) {
    if (error instanceof Refused) return { values, refused: error.message };
    throw error;
  }
}
