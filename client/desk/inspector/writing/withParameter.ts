import { tokenize } from "../../../parser/lexer.ts";

/** Sets a parameter of a single cue's text, or takes it out with null. All else stays as it was written. */
export function withParameter(cue: string, key: string, value: string | null): string {
  const found = findParameter(cue, key);
  if (found) {
    const before = cue.slice(0, found.start);
    const after = cue.slice(found.end);
    if (value !== null) return `${before}${key}:${value}${after}`;
    // With the comma that parted it from its neighbour.
    return /,\s*$/.test(before)
      ? before.replace(/,\s*$/, "") + after
      : before + after.replace(/^\s*,\s*/, "");
  }
  const end = cue.lastIndexOf(")");
  if (value === null || end < 0) return cue;
  const isFirst = /\(\s*$/.test(cue.slice(0, end));
  return `${cue.slice(0, end).trimEnd()}${isFirst ? "" : ", "}${key}:${value}${cue.slice(end)}`;
}

/** Its value as written; null when the cue has none. */
export function parameterOf(cue: string, key: string): string | null {
  const found = findParameter(cue, key);
  return found && cue.slice(found.start, found.end).replace(/^[^:]*:\s*/, "");
}

/** From the first character of its name to the one after its value. */
function findParameter(cue: string, key: string): { readonly start: number; readonly end: number } | null {
  const { tokens } = tokenize(cue);
  let depth = 0;
  let start: number | null = null;
  for (const [index, token] of tokens.entries()) {
    const { image } = token;
    if (start !== null && depth === 1 && (image === "," || image === ")")) {
      return { start, end: start + cue.slice(start, token.start).trimEnd().length };
    }
    if (/^[([{]$/.test(image)) depth += 1;
    else if (/^[)\]}]$/.test(image)) depth -= 1;
    else if (depth === 1 && image === key && tokens[index + 1]?.image === ":") start = token.start;
  }
  return null;
}
