/** Calls that a cue draws anew while it runs. As arguments of a template they are copied, never taken for cues. */
const VALUE_CALLS: ReadonlySet<string> = new Set([
  "rnd",
  "irnd",
  "rand",
  "irand",
  "birand",
  "hrand",
  "Pseq",
  "Prand",
  "Pxrand",
  "Pshuf",
  "Pchoose",
  "Pscale",
  "Pevery",
]);

/** Cues that take no uid, or whose uid names another element than their own. */
const WITHOUT_OWN_UID: ReadonlySet<string> = new Set(["pause", "stop", "ui", "propagate"]);

const NUMBER = String.raw`[+-]?\d*\.?\d+`;
const DRAWN_ITEM = /^rnd\s*\(\s*\[([^\]]*)\]\s*\)$/;
const DRAWN_REAL = new RegExp(String.raw`^rnd\(\s*(${NUMBER})\s*,\s*(${NUMBER})\s*\)$`);
const DRAWN_INTEGER = /^irnd\(\s*([+-]?\d+)\s*,\s*([+-]?\d+)\s*\)$/;
const PLAIN_NUMBER = new RegExp(`^${NUMBER}$`);
const CALL = /^([A-Za-z_][\w-]*)\s*\(/;
const UID = /\buid\s*:\s*([\w-]+)/g;

export interface PropagateTemplate {
  /** What each member receives, its `${n}` still to be filled. */
  readonly cues: readonly string[];
  /** The first stands for `${1}`. */
  readonly args: readonly string[];
}

/** Reads "propagate(…)" into its cues and arguments; a text that is no such template gives the reason. */
export function readTemplate(text: string): PropagateTemplate | string {
  if (!text.startsWith("propagate(") || !text.endsWith(")")) return "malformed propagate() template";
  const parts = splitTopLevelArgs(text.slice("propagate(".length, -1));
  const cues = parts.filter(isCueTemplate);
  // Without a cue there is nothing to hand out, and the members keep what they have.
  if (cues.length === 0) return "empty propagate()";
  return { cues, args: parts.filter((part) => !isCueTemplate(part)) };
}

/** The parts of a template's body, parted by the commas outside brackets. */
export function splitTopLevelArgs(body: string): string[] {
  const { pieces, rest } = splitOutsideBrackets(body, (character) => character === ",");
  return rest === "" ? pieces : [...pieces, rest];
}

/** The single expressions of an element's cue text, parted by the white space outside brackets. */
export function splitCueExprs(text: string): string[] {
  const { pieces, rest } = splitOutsideBrackets(text, (character) => /\s/.test(character));
  return [...pieces, rest].filter((piece) => piece !== "");
}

/** True for a part that is a cue to hand out, false for an argument. */
function isCueTemplate(part: string): boolean {
  const name = CALL.exec(part.trim())?.[1];
  return name !== undefined && !VALUE_CALLS.has(name);
}

/** The value of one argument, drawn anew on every call. */
export function evaluateExpr(text: string, random: () => number): number | string {
  const written = text.trim();
  const items = DRAWN_ITEM.exec(written)?.[1]?.split(",");
  if (items) {
    const item = items[Math.floor(random() * items.length)]!.trim();
    return Number.isNaN(Number(item)) ? item : Number(item);
  }
  const real = DRAWN_REAL.exec(written);
  if (real) {
    const [min, max] = [Number(real[1]), Number(real[2])];
    return min + random() * (max - min);
  }
  const integer = DRAWN_INTEGER.exec(written);
  if (integer) {
    const [min, max] = [Number(integer[1]), Number(integer[2])];
    return min + Math.floor(random() * (max - min + 1));
  }
  return PLAIN_NUMBER.test(written) ? Number(written) : text;
}

/** Fills every `${n}` with a fresh value of the n-th argument; one without an argument stays as written. */
export function applyPlaceholders(
  template: string,
  args: readonly string[],
  random: () => number = Math.random,
): string {
  return args.reduce(
    (text, arg, index) => text.replaceAll(`\${${index + 1}}`, () => String(evaluateExpr(arg, random))),
    template,
  );
}

/**
 * Gives a member's cue a uid of its own: written uids gain the member's index, a cue without one gets what
 * `generate` answers, where its form has room for it.
 */
export function withMemberUid(cue: string, index: number, generate: () => string): string {
  if (/\buid\s*:/.test(cue)) return cue.replace(UID, (_, name) => `uid:${name}_${index}`);
  if (!cue.endsWith(")") || !hasRoomForUid(splitCueExprs(cue).at(-1) ?? "")) return cue;
  const open = cue.slice(0, -1).trimEnd().replace(/,$/, "");
  return `${open}${open.endsWith("(") ? "" : ", "}uid:${generate()})`;
}

export function uidsIn(text: string): string[] {
  return [...text.matchAll(UID)].map(([, name]) => name!);
}

function hasRoomForUid(cue: string): boolean {
  const name = CALL.exec(cue)?.[1] ?? "";
  if (WITHOUT_OWN_UID.has(name)) return false;
  // Nothing may follow the style block of a button.
  const last = splitTopLevelArgs(cue.slice(cue.indexOf("(") + 1, -1)).at(-1) ?? "";
  return name !== "button" || !CALL.test(last);
}

function splitOutsideBrackets(text: string, parts: (character: string) => boolean) {
  const pieces: string[] = [];
  let depth = 0;
  let start = 0;
  for (let at = 0; at < text.length; at++) {
    const character = text[at]!;
    if (character === "(" || character === "[") depth++;
    else if (character === ")" || character === "]") depth--;
    else if (depth === 0 && parts(character)) {
      pieces.push(text.slice(start, at).trim());
      start = at + 1;
    }
  }
  return { pieces, rest: text.slice(start).trim() };
}
