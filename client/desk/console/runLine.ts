/*
 * Turns what is typed into the console into fired cues, one expression at a time. A line is read
 * into a target and an expression, all its cues are checked, and then it is fired on this page or,
 * in a dedicated view, sent to the room. Each of these steps answers with a problem as text, or
 * null for success, so that the log is written in one place, executeLine.
 */
import { velmoraAnimRegistry } from "../../animation/registry.ts";
import { reasonOf } from "../../core/askServer.ts";
import { behaviourOf } from "../../engine/defineCue.ts";
import { missingShapes } from "../../engine/slips/missingShapes.ts";
import type { Slip } from "../../engine/slips/slip.ts";
import { slipsIn } from "../../engine/slips/slipsIn.ts";
import { whyUnreadable } from "../../engine/slips/whyUnreadable.ts";
import { cuesIn, withoutCopySuffix } from "../../parser/cueId.ts";
import { parseCueToAST, readStrictly } from "../../parser/parseCue.ts";
import { CueParseError } from "../../parser/tokenReader.ts";
import { isDedicatedView } from "../../state/view.ts";
import { handleAudioPath } from "./audioPath.ts";
import { logOutput } from "./consoleLog.ts";
import { isScoreCue } from "./cueList.ts";
import { shownEditor } from "./editors.ts";
import { type ConsoleLine, needsElement, readLine, splitExpressions } from "./expressions.ts";
import { findTarget, findUidWith } from "./findTarget.ts";
import { fireTyped } from "./fireTyped.ts";
import { sendLine } from "./sendLine.ts";
import { remoteTarget, resolveCurrentTarget } from "./target.ts";

const NO_TARGET = "no target -- use  targetId > expr  or pick an element";

/** Runs one expression, and says in the log what has become of it. */
export function executeLine(typed: string): void {
  const line = readLine(typed);
  if (!line) return;
  // The pattern spans the whole expression, whatever its case. Empty parentheses give an empty
  // string, which still counts as a match, hence the comparison with undefined.
  const audioPath = /^audiopath\((.*)\)$/i.exec(line.expression)?.[1];
  if (audioPath !== undefined) {
    void handleAudioPath(audioPath);
    return;
  }
  try {
    // The order matters: a problem found by the check ends the chain, so nothing is fired or sent.
    const problem = problemOf(line.expression) ?? (isDedicatedView() ? runInRoom(line) : runHere(line));
    logOutput(problem ?? line.text, problem ? "err" : "ok");
    // Slips do not stop a line, so they are told after the line itself has been logged as run.
    if (!problem) for (const { text } of slipsOfLine(line.expression)) logOutput(text);
  } catch (error) {
    logOutput(reasonOf(error), "err");
  }
}

export function executeAll(): void {
  // Errors from checking or firing are caught in executeLine, so a failing expression does not
  // keep the following ones from running.
  for (const expression of splitExpressions(shownEditor().value)) executeLine(expression);
}

/** Nothing of a line runs that holds a mistake: it is run again once that is mended. */
function problemOf(expression: string): string | null {
  const cues = cuesIn(expression);
  // Where no cue is recognised, the whole text goes to the parser, whose complaint then says why.
  for (const cue of cues.length > 0 ? cues : [expression]) {
    try {
      const tree = parseCueToAST(cue);
      if (!tree || !behaviourOf(tree.type)?.fire) return `${cue} only works in a score`;
    } catch (error) {
      return error instanceof CueParseError ? whyUnreadable(error).text : reasonOf(error);
    }
  }
  return null;
}

/** What is mistyped in cues that run all the same. */
function slipsOfLine(expression: string): Slip[] {
  // The search for missing shapes needs a score to look in, so a dedicated view leaves it out.
  return cuesIn(expression)
    .map(withoutCopySuffix)
    .flatMap((cue) => [
      ...slipsIn(cue),
      ...(isDedicatedView() ? [] : missingShapes(readStrictly(cue).cues, null)),
    ]);
}

/** Answers what is wrong, or null. */
function runHere({ target, expression }: ConsoleLine): string | null {
  let element: Element | null = null;
  if (needsElement(expression)) {
    // A named target is looked up as an element first and then as a uid in the registry. Without a
    // name, the current selection counts.
    element = target
      ? (findTarget(target) ?? velmoraAnimRegistry[findUidWith(target) ?? ""]?.el ?? null)
      : resolveCurrentTarget();
    if (!element) return target ? `target not found: ${target}` : NO_TARGET;
  }
  fireTyped(expression, element, "here");
  return null;
}

/** A window without a score has it run on the pages that have one. */
function runInRoom({ text, target, expression }: ConsoleLine): string | null {
  let targetId: string | null = null;
  // A name in the line goes before the one selected or typed in the target field.
  if (needsElement(expression)) {
    // In older scores, an element's cue is its name.
    targetId = target || remoteTarget() || (isScoreCue(expression) ? expression : null);
    if (!targetId) return NO_TARGET;
  }
  return sendLine({ cueExpr: expression, targetId }, text)
    ? null
    : "not sent: there is no connection to the room";
}
