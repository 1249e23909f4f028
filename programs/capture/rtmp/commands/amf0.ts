/** AMF0, the form in which RTMP's commands and metadata carry their values. */

/** `undefined` is a value of its own here, apart from null. */
export type Amf0Value = number | boolean | string | null | undefined | Amf0Value[] | Amf0Object;

/** The two types differ only in their bytes. Properties keep their order. */
export type Amf0Object = { type: 'object' | 'ecmaArray'; properties: Map<string, Amf0Value> };

export type Amf0Reading = {
  /** The values read whole, whatever stopped the reading after them. */
  values: Amf0Value[];
  /** Why reading stopped before the end. */
  refused: string | null;
};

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
/** Limits how deep a server's bytes can lead the reader. */
const DEEPEST_NESTING = 16;
const LAST_ASCII_CODE = 0x7f;
/** Room for most commands, before more must be made. */
const FIRST_ROOM_BYTES = 256;

export function amf0Object(properties: Record<string, Amf0Value>): Amf0Object {
  return { type: 'object', properties: new Map(Object.entries(properties)) };
}

export function amf0EcmaArray(properties: Record<string, Amf0Value>): Amf0Object {
  return { type: 'ecmaArray', properties: new Map(Object.entries(properties)) };
}

export function isAmf0Object(value: Amf0Value): value is Amf0Object {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

export function encodeAmf0(values: readonly Amf0Value[]): Uint8Array {
  let bytes = Buffer.allocUnsafe(FIRST_ROOM_BYTES);
  let length = 0;

  /** Makes room for the next bytes, and gives where they begin. */
  function add(count: number): number {
    const from = length;
    length += count;
    if (length > bytes.length) {
      const larger = Buffer.allocUnsafe(Math.max(length, bytes.length * 2));
      bytes.copy(larger, 0, 0, from);
      bytes = larger;
    }
    return from;
  }
  // `add` comes before any use of `bytes`, as making room may replace it.
  function addByte(value: number): void {
    const at = add(1);
    bytes[at] = value;
  }
  function addUnsigned(value: number, byteCount: 2 | 4): void {
    const at = add(byteCount);
    bytes.writeUIntBE(value, at, byteCount);
  }
  function addNumber(value: number): void {
    const at = add(BYTES_IN_A_NUMBER);
    bytes.writeDoubleBE(value, at);
  }

  function addValue(value: Amf0Value): void {
    if (value === null) {
      addByte(NULL_MARKER);
    } else if (value === undefined) {
      addByte(UNDEFINED_MARKER);
    } else if (typeof value === 'number') {
      addByte(NUMBER_MARKER);
      addNumber(value);
    } else if (typeof value === 'boolean') {
      addByte(BOOLEAN_MARKER);
      addByte(value ? 1 : 0);
    } else if (typeof value === 'string') {
      addText(value);
    } else if (Array.isArray(value)) {
      addByte(STRICT_ARRAY_MARKER);
      addUnsigned(value.length, 4);
      for (const member of value) addValue(member);
    } else if (value.type === 'ecmaArray') {
      addByte(ECMA_ARRAY_MARKER);
      addUnsigned(value.properties.size, 4);
      addProperties(value.properties);
    } else {
      addByte(OBJECT_MARKER);
      addProperties(value.properties);
    }
  }

  function addText(text: string): void {
    const textBytes = Buffer.byteLength(text);
    if (textBytes > LONGEST_LONG_STRING_BYTES) {
      throw new Error(`a string of ${textBytes} bytes is too long for AMF0`);
    }
    if (textBytes > LONGEST_SHORT_STRING_BYTES) {
      addByte(LONG_STRING_MARKER);
      addUnsigned(textBytes, 4);
    } else {
      addByte(STRING_MARKER);
      addUnsigned(textBytes, 2);
    }
    addTextBytes(text, textBytes);
  }

  function addTextBytes(text: string, textBytes: number): void {
    const at = add(textBytes);
    if (textBytes > text.length) {
      bytes.write(text, at);
    } else {
      // The text is all ASCII, and nearly always so short that a call to the encoder would cost
      // more.
      for (let each = 0; each < textBytes; each += 1) bytes[at + each] = text.charCodeAt(each);
    }
  }

  function addProperties(properties: Map<string, Amf0Value>): void {
    for (const [name, value] of properties) {
      const nameBytes = Buffer.byteLength(name);
      // An empty name would be read as the object's end.
      if (nameBytes === 0 || nameBytes > LONGEST_SHORT_STRING_BYTES) {
        throw new Error(`a property name of ${nameBytes} bytes cannot be written in AMF0`);
      }
      addUnsigned(nameBytes, 2);
      addTextBytes(name, nameBytes);
      addValue(value);
    }
    addUnsigned(0, 2);
    addByte(OBJECT_END_MARKER);
  }

  for (const value of values) addValue(value);
  return bytes.subarray(0, length);
}

class Refused extends Error {}

/** Never throws, whatever a server sent. */
export function decodeAmf0(given: Uint8Array): Amf0Reading {
  const bytes = Buffer.from(given.buffer, given.byteOffset, given.length);
  // Texts are short and nearly always ASCII: cutting them out of this costs far less than decoding
  // each.
  const allAsAscii = bytes.toString('latin1');
  const values: Amf0Value[] = [];
  let at = 0;

  /** Moves past the next bytes, once it is sure that they are there, and gives where they begin. */
  function take(count: number): number {
    const from = at;
    if (count > bytes.length - from) throw new Refused(`AMF0 cut short at byte ${bytes.length}`);
    at += count;
    return from;
  }
  const takeByte = () => bytes[take(1)] ?? 0;
  const takeUnsigned16 = () => bytes.readUInt16BE(take(2));
  const takeUnsigned32 = () => bytes.readUInt32BE(take(4));
  function takeText(length: number): string {
    const from = take(length);
    for (let each = from; each < at; each += 1) {
      if ((bytes[each] ?? 0) > LAST_ASCII_CODE) return bytes.toString('utf8', from, at);
    }
    return allAsAscii.slice(from, at);
  }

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
        // The count is not used: servers count wrongly, and an end marker follows the last
        // property.
        takeUnsigned32();
        return { type: 'ecmaArray', properties: readProperties(depth) };
      case STRICT_ARRAY_MARKER: {
        const list: Amf0Value[] = [];
        for (let left = takeUnsigned32(); left > 0; left -= 1) list.push(readValue(depth + 1));
        return list;
      }
      default:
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
      properties.set(name, readValue(depth + 1));
    }
  }

  try {
    while (at < bytes.length) values.push(readValue(1));
    return { values, refused: null };
  } catch (error) {
    if (error instanceof Refused) return { values, refused: error.message };
    throw error;
  }
}
