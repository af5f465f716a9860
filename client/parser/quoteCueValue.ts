import { tokenize } from "./lexer.ts";

/**
 * Writes a value into cue text so that it reads back as itself. A text stays bare only when it reads as one
 * plain word. Quoted text has no escapes: where both kinds of quote occur, the double ones become single.
 */
export function quoteCueValue(value: string | number | boolean): string {
  if (typeof value === "number") return numberText(value);
  if (typeof value === "boolean") return String(value);
  const [word] = tokenize(value).tokens;
  if (word?.kind === "Identifier" && word.image === value) return value;
  if (!value.includes('"')) return `"${value}"`;
  return value.includes("'") ? `"${value.replaceAll('"', "'")}"` : `'${value}'`;
}

/** Writes a number without an exponent, which cue text does not know. */
function numberText(value: number): string {
  if (!Number.isFinite(value)) return Number.isNaN(value) ? "0" : "inf";
  const text = String(value);
  return text.includes("e") ? value.toFixed(20).replace(/\.?0+$/, "") : text;
}
