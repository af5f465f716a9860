const QUOTE = 0x22;
const BACKSLASH = 0x5c;
const COMMA = 0x2c;

/** Bytes. Nobody reads more of it, and indenting it would hold up the room's clock. */
const MOST_READ = 2 ** 19;
/** Times the length of the text. Points of ink take three. */
const MOST_BLANKS = 4;

/** Writes JSON with indents for people, unless these would be most of it: each level adds two blanks to every line. */
export function readableJson(value: unknown): string {
  const plain = JSON.stringify(value);
  return isReadable(Buffer.from(plain)) ? JSON.stringify(value, null, 2) : plain;
}

/** Whether JSON is worth indenting that stands `depth` levels within its file. */
export function isReadable(text: Buffer, depth = 0): boolean {
  if (text.length > MOST_READ) return false;
  let blanks = 0;
  let level = depth;
  for (let at = 0; at < text.length; at++) {
    const byte = text[at] ?? 0;
    if (byte === QUOTE) at = endOfString(text, at);
    else if (opens(byte)) blanks += 2 * ++level;
    else if (closes(byte)) blanks += 2 * --level;
    else if (byte === COMMA) blanks += 2 * level;
  }
  return blanks <= MOST_BLANKS * text.length;
}

export const opens = (byte: number): boolean => byte === 0x7b || byte === 0x5b;
export const closes = (byte: number): boolean => byte === 0x7d || byte === 0x5d;

/** Where the text ends that begins with the quote at `start`. */
export function endOfString(text: Buffer, start: number): number {
  let at = start + 1;
  while (at < text.length && text[at] !== QUOTE) at += text[at] === BACKSLASH ? 2 : 1;
  return at;
}
