/** The single cues of an element's text, without what composers and drawing programs leave between them. */
export function cuesIn(text: unknown): string[] {
  const pieces = splitCueId(text).map((piece) => piece.replace(/^[,;\s]+/, ""));
  // The number of a copied element, as in "osc(addr:a)-2", belongs to no cue.
  return pieces.filter((piece) => piece !== "" && !/^-\d+$/.test(piece));
}

/**
 * Cuts an element's cue text into single cues: after each parenthesis that closes the outermost one. Quoted
 * text does not count; text between two cues, such as a comma, stays with the second.
 */
export function splitCueId(id: unknown): string[] {
  if (typeof id !== "string") return [];
  const pieces: string[] = [];
  let start = 0;
  let depth = 0;
  let quote = "";
  for (let at = 0; at < id.length; at += 1) {
    const character = id.charAt(at);
    if (quote) {
      if (character === quote) quote = "";
    } else if (character === '"' || character === "'") {
      quote = character;
    } else if (character === "(") {
      depth += 1;
    } else if (character === ")") {
      depth -= 1;
      if (depth === 0) {
        pieces.push(id.slice(start, at + 1).trim());
        start = at + 1;
      }
    }
  }
  pieces.push(id.slice(start).trim());
  return pieces.filter((piece) => piece !== "");
}

const UID_QUOTE_OR_BRACKET = /\buid\s*:\s*["']?([^"',)\s]+)|"[^"]*"|'[^']*'|[()]/g;

/** The uid that a cue gives its element; null where it gives none. What a cue inside it says is another's. */
export function writtenUid(text: string): string | null {
  let depth = 0;
  for (const [piece, uid] of text.matchAll(UID_QUOTE_OR_BRACKET)) {
    if (uid !== undefined && depth <= 1) return uid;
    if (piece === "(") depth++;
    if (piece === ")") depth--;
  }
  return null;
}

/** The uids of all cues in an element's text. */
export function writtenUids(text: string): string[] {
  return text.includes("uid") ? cuesIn(text).flatMap((cue) => writtenUid(cue) ?? []) : [];
}

/** Drawing editors number the ids of copied elements: `audio(src:a.wav)-2`. */
export function withoutCopySuffix(id: string): string {
  return id.replace(/\)-\d+$/, ")");
}
