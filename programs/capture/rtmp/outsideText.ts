/** Makes text and bytes from outside fit a single line of the log. */

const LONGEST_TEXT_SHOWN = 300;
const MOST_BYTES_SHOWN = 16;

/** Any of these could break the log's lines or change what a terminal shows. */
const CONTROL_CHARACTERS = /[\u0000-\u001f\u007f-\u009f\u2028\u2029]/g;
const NAMED_ESCAPES: Record<string, string> = { '\n': '\\n', '\r': '\\r', '\t': '\\t' };

/** Text of more than `longest` characters is cut, and its whole length said. */
export function shownSafely(text: string, longest = LONGEST_TEXT_SHOWN): string {
  const shown = text.slice(0, longest).replace(CONTROL_CHARACTERS, escaped);
  return text.length <= longest ? shown : `${shown}... (${text.length} characters in all)`;
}

function escaped(character: string): string {
  const code = character.charCodeAt(0).toString(16).padStart(4, '0');
  return NAMED_ESCAPES[character] ?? `\\u${code}`;
}

export function inHexadecimal(bytes: Uint8Array): string {
  const shown = Buffer.from(bytes.subarray(0, MOST_BYTES_SHOWN)).toString('hex');
  return bytes.length <= MOST_BYTES_SHOWN ? shown : `${shown}... (${bytes.length} bytes in all)`;
}
