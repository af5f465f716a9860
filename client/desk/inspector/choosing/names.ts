import { sourceOf } from "../../../score/drawingSource.ts";

export const PLAIN_NAME = "A name has letters, digits, “-” and “_”, and begins with a letter.";

/** One by which cues and signals can find an element without quotes. */
export function isPlainName(name: string): boolean {
  return /^[\p{L}_][\p{L}\p{N}_-]*$/u.test(name);
}

/** The name itself while nothing in the drawing has it, else with a number. */
export function freeName(name: string, drawing: Element): string {
  const text = sourceOf(drawing)?.text ?? "";
  const isFree = (wanted: string) => !document.getElementById(wanted) && !isGiven(wanted, text);
  if (isFree(name)) return name;
  for (let count = 2; ; count++) if (isFree(`${name}${count}`)) return `${name}${count}`;
}

/** Has a shape or a cue in the drawing's file this name? What people read there, and what cues say of others, is none. */
export function isGiven(name: string, text: string): boolean {
  const ofShape = `\\b(?:id|label|name)=["']${name}["']`;
  const ofCue = `\\b(?:uid|group):\\s*["']?${name}(?![\\p{L}\\p{N}_-])`;
  return new RegExp(`${ofShape}|${ofCue}`, "u").test(text.replace(/\b(?:ui|stop)\(\s*uid:/g, ""));
}
