/** A file's text, in the encoding that it names itself: not every drawing program writes UTF-8. */
export async function textOf(file: Response | Blob): Promise<string> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  try {
    return new TextDecoder(encodingOf(bytes)).decode(bytes);
  } catch {
    // The browser does not know the name.
    return new TextDecoder().decode(bytes);
  }
}

function encodingOf(bytes: Uint8Array): string {
  const [first, second] = bytes;
  if (first === 0xff && second === 0xfe) return "utf-16le";
  if (first === 0xfe && second === 0xff) return "utf-16be";
  const head = String.fromCharCode(...bytes.subarray(0, 200));
  const named = /^<\?xml[^>]*\sencoding\s*=\s*["']([^"']+)/.exec(head)?.[1];
  // Without the mark looked for above, a text editor has saved it anew and left the name as it was.
  return named && !/^utf-?16/i.test(named) ? named : "utf-8";
}
