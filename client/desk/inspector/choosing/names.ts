import { sourceOf } from "../../../score/drawingSource.ts";

export const PLAIN_NAME = "A name has letters, digits, “-” and “_”, and begins with a letter.";

/** One by which cues and signals can find an element without quotes. */
export function isPlainName(name: string): boolean {
  return /^[\p{L}_][\p{L}\p{N}_-]*$/u.test(name);
}

/** The name itself while nothing in the drawing or its cues has it, else with a number. */
export function freeName(name: string, drawing: Element): string {
  // Words that people read in the score are no names.
  const text = `${sourceOf(drawing)?.text}`.replace(/>[^<]+/g, ">");
  const isFree = (wanted: string) =>
    !document.getElementById(wanted) && !new RegExp(`[:"'\\s]${wanted}(?![\\p{L}\\p{N}_-])`, "u").test(text);
  if (isFree(name)) return name;
  for (let count = 2; ; count++) if (isFree(`${name}${count}`)) return `${name}${count}`;
}
