/** AMF0, in which RTMP's commands and metadata are written. Both kinds of object become records. */

export type Value = null | boolean | number | string | Value[] | { [name: string]: Value };

const OBJECT_END = 9;

/** Throws when the bytes are cut short or hold a kind of value that no publisher sends. */
export function readAmf0(bytes: Buffer): Value[] {
  let at = 0;
  const step = (length: number): number => {
    at += length;
    return at - length;
  };
  const readText = (length: number): string => {
    const from = step(length);
    if (at > bytes.length) throw new Error('AMF0 text cut short');
    return bytes.toString('utf8', from, at);
  };
  const readProperties = (): { [name: string]: Value } => {
    const properties = new Map<string, Value>();
    for (;;) {
      const name = readText(bytes.readUInt16BE(step(2)));
      if (name === '' && bytes.readUInt8(at) === OBJECT_END) break;
      properties.set(name, readValue());
    }
    step(1);
    return Object.fromEntries(properties);
  };
  const readValue = (): Value => {
    const kind = bytes.readUInt8(step(1));
    switch (kind) {
      case 0:
        return bytes.readDoubleBE(step(8));
      case 1:
        return bytes.readUInt8(step(1)) !== 0;
      case 2:
        return readText(bytes.readUInt16BE(step(2)));
      case 3:
        return readProperties();
      case 5:
      case 6:
        return null;
      case 8:
        step(4);
        return readProperties();
      case 10:
        return Array.from({ length: bytes.readUInt32BE(step(4)) }, readValue);
      case 12:
        return readText(bytes.readUInt32BE(step(4)));
      default:
        throw new Error(`AMF0 value of the kind ${kind}`);
    }
  };

  const values: Value[] = [];
  while (at < bytes.length) values.push(readValue());
  return values;
}

export function writeAmf0(...values: Value[]): Buffer {
  return Buffer.concat(values.map(writeValue));
}

function writeValue(value: Value): Buffer {
  if (value === null) return Buffer.of(5);
  if (typeof value === 'boolean') return Buffer.of(1, value ? 1 : 0);
  if (typeof value === 'string') return Buffer.concat([Buffer.of(2), writeText(value)]);
  if (typeof value === 'number') {
    const bytes = Buffer.alloc(9);
    bytes.writeDoubleBE(value, 1);
    return bytes;
  }
  const properties = Object.entries(value).flatMap(([name, of]) => [
    writeText(name),
    writeValue(of),
  ]);
  return Buffer.concat([Buffer.of(3), ...properties, Buffer.of(0, 0, OBJECT_END)]);
}

function writeText(text: string): Buffer {
  const bytes = Buffer.from(text);
  const length = Buffer.alloc(2);
  length.writeUInt16BE(bytes.length);
  return Buffer.concat([length, bytes]);
}
