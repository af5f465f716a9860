import { evaluateCondition } from "../control/conditions.ts";
import { publish } from "../core/pageGlobals.ts";
import { announce } from "../core/windowEvents.ts";
import type { CueAst, CueCondition, CueType } from "../parser/ast.ts";
import { splitCueId } from "../parser/cueId.ts";
import { cueParameter, readTdelay } from "../parser/cueParameter.ts";
import { parseCueToAST } from "../parser/parseCue.ts";
import { isCondition } from "../parser/signalReferences.ts";
import { cueState } from "../state/cueState.ts";
import { dispatchCue } from "./handlers.ts";

/** Their handlers wait out a `tdelay` themselves, so that the element is armed and primed at once. */
const SELF_TIMED_CUES: ReadonlySet<CueType> = new Set<CueType>([
  "cueTrans",
  "cueRotate",
  "cueScale",
  "cueColor",
  "cueO2P",
]);

/**
 * Fires any cue, whoever asks for it: cue text, one or several expressions, or a tree. The handler is reached
 * within this call, unless the cue is to wait; the answer is the handler's.
 *
 * Text that is not forced fires once, until the playhead jumps; page and navigation cues fire every time.
 */
export function handleCueTrigger(
  cue: string | CueAst,
  isRemote = false,
  force = false,
  element: Element | null = null,
): unknown {
  if (typeof cue !== "string") return fireTree(cue, { isRemote, element });
  const text = cue.trim();
  const expressions = text ? splitCueId(text) : [];
  if (expressions.length > 1) {
    for (const expression of expressions) handleCueTrigger(expression, isRemote, force, element);
    return undefined;
  }
  if (!force && !firesEveryTime(text)) {
    if (cueState.triggeredCues.has(text)) return undefined;
    cueState.triggeredCues.add(text);
  }
  const tree = readTree(text);
  return tree && fireTree(tree, { isRemote, element, text });
}

interface FiringOptions {
  readonly isRemote: boolean;
  readonly element: Element | null;
  /** The text to forget again when the cue's condition is not met. */
  readonly text?: string;
  readonly hasWaited?: boolean;
}

function fireTree(cue: CueAst, options: FiringOptions): unknown {
  const { isRemote, element, text, hasWaited } = options;
  const condition = conditionOf(cue);
  if (condition && !evaluateCondition(condition)) {
    if (text !== undefined) cueState.triggeredCues.delete(text);
    return undefined;
  }
  const delay = hasWaited || SELF_TIMED_CUES.has(cue.type) ? 0 : readTdelay(cue);
  if (delay > 0) {
    setTimeout(() => {
      // The drawing may have gone while the cue waited.
      if (!element || element.isConnected) fireTree(cue, { ...options, hasWaited: true });
    }, delay * 1000);
    return undefined;
  }
  return dispatchCue(cue, { element, isRemote });
}

function firesEveryTime(text: string): boolean {
  return /^page[(:]|nav[(:]/.test(text);
}

function readTree(text: string): CueAst | null {
  try {
    const tree = parseCueToAST(text);
    if (!tree) console.error("[CueDSL] No AST resolved — cannot proceed.");
    return tree;
  } catch (error) {
    console.error("[CUE] Could not parse cue expression:", text, error);
    return null;
  }
}

function conditionOf(cue: CueAst): CueCondition | null {
  const written = cueParameter(cue, "if");
  return isCondition(written) ? written : null;
}

/** Tells extensions and waiting cues that a cue has done its work. */
export function emitCueComplete(id: string, type = "generic"): void {
  announce("velmora:cueComplete", { id, type, timestamp: Date.now() });
}

publish({ handleCueTrigger, emitCueComplete });
