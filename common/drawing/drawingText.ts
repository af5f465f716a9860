/** A drawing's bytes as text, and back: not every drawing program writes UTF-8. */

export interface DrawingText {
  /** With its byte-order mark, so that this is written back. */
  readonly text: string;
  /** In the encoding that the file had. */
  encode(text: string): Uint8Array<ArrayBuffer>;
}

/** Throws for a file that could not be written back as it was. */
export function decodeDrawing(bytes: Uint8Array, file: string): DrawingText {
  const encoding = encodingOf(bytes);
  const encode = encoderFor(encoding);
  try {
    const text = new TextDecoder(encoding, { fatal: true, ignoreBOM: true }).decode(bytes);
    if (isSame(encode(text), bytes)) return { text, encode };
  } catch {
    // Not in the encoding that it names.
  }
  throw new Error(`${file} is not saved as UTF-8. Save it so in your drawing program, then try again.`);
}

/** The encoding that the file names itself; UTF-8 where it names none that is known. */
export function encodingOf(bytes: Uint8Array): string {
  const head = String.fromCharCode(...bytes.subarray(0, 200));
  // The marks of text editors, which leave the name as it was.
  if (head.startsWith("\xff\xfe")) return "utf-16le";
  if (head.startsWith("\xfe\xff")) return "utf-16be";
  if (head.startsWith("\xef\xbb\xbf")) return "utf-8";
  const named = /^<\?xml[^>]*\sencoding\s*=\s*["']([^"']+)/.exec(head)?.[1];
  // A text that names UTF-16 and lacks its mark has been saved in another encoding since.
  if (!named || /^utf-?16/i.test(named)) return "utf-8";
  try {
    return new TextDecoder(named).encoding;
  } catch {
    return "utf-8";
  }
}

function encoderFor(encoding: string): (text: string) => Uint8Array<ArrayBuffer> {
  if (encoding === "utf-8") return (text) => new TextEncoder().encode(text);
  if (encoding.startsWith("utf-16")) return (text) => inPairs(text, encoding === "utf-16le");
  const decoder = new TextDecoder(encoding);
  const byteOf = new Map(
    Array.from({ length: 256 }, (_, byte) => [decoder.decode(Uint8Array.of(byte)), byte]),
  );
  // A letter that the encoding has not is written by its number.
  const spell = (letter: string) => (byteOf.has(letter) ? letter : `&#${letter.codePointAt(0)};`);
  return (text) =>
    Uint8Array.from(text.replaceAll(/\P{ASCII}/gu, spell), (letter) => byteOf.get(letter) ?? 0);
}

function inPairs(text: string, isLowFirst: boolean): Uint8Array<ArrayBuffer> {
  const pairs = new DataView(new ArrayBuffer(text.length * 2));
  for (let at = 0; at < text.length; at++) pairs.setUint16(at * 2, text.charCodeAt(at), isLowFirst);
  return new Uint8Array(pairs.buffer);
}

function isSame(one: Uint8Array, other: Uint8Array): boolean {
  return one.length === other.length && one.every((byte, at) => byte === other[at]);
}
