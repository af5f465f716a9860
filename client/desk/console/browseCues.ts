/*
 * Walks the cues of the score by keyboard while browsing lasts. Entering opens a scope that holds
 * one key listener and marks the first cue, and each move clamps the index and marks the line in
 * the log anew. Enter and Escape both end in the same exit, which drops the listener before the
 * editor takes the focus back. A null scope means that nobody browses.
 */
import { makeScope, type Scope } from "../../core/scope.ts";
import { registerEscapeLayer } from "../../ui/escape.ts";
import { logOutput } from "./consoleLog.ts";
import { highlightBrowseEntry, scoreCues } from "./cueList.ts";
import { editor, insertCueAtCursor } from "./editors.ts";

/** Lasts while keys walk through the cues of the score. */
let browsing: Scope | null = null;
let browseIdx = -1;

export function enterCueBrowse(): void {
  if (scoreCues().length === 0) {
    logOutput("no cues loaded -- open ?view=live&project=... ", "err");
    return;
  }
  // The same function with the same capture is not added twice, so the old listener has to go
  // before one with a new signal can take its place.
  browsing?.dispose();
  browsing = makeScope();
  addEventListener("keydown", walk, { capture: true, signal: browsing.signal });
  logOutput("[ctrl+j] browsing cues -- arrows/j/k, enter to insert, esc to cancel");
  moveTo(0);
}

export function exitCueBrowse(): void {
  if (!browsing) return;
  browsing.dispose();
  browsing = null;
  browseIdx = -1;
  highlightBrowseEntry(-1);
  editor.focus();
}

function moveTo(index: number): void {
  // Stops at both ends: of 5 cues, index 5 stays at 4 and -1 at 0.
  browseIdx = Math.max(0, Math.min(index, scoreCues().length - 1));
  highlightBrowseEntry(browseIdx);
}

const KEYS: Readonly<Record<string, () => void>> = {
  ArrowDown: () => moveTo(browseIdx + 1),
  j: () => moveTo(browseIdx + 1),
  ArrowUp: () => moveTo(browseIdx - 1),
  k: () => moveTo(browseIdx - 1),
  Enter() {
    insertCueAtCursor(scoreCues()[browseIdx] ?? "");
    exitCueBrowse();
  },
  Escape: exitCueBrowse,
};

function walk(event: KeyboardEvent): void {
  const { key, target } = event;
  const isElsewhere =
    target !== editor && target instanceof Element && target.matches("input, textarea, select");
  const isModified = event.ctrlKey || event.metaKey || event.altKey;
  // In the own editor the keys count too, so a j moves on there instead of being typed.
  const answer = Object.hasOwn(KEYS, key) && !isElsewhere && !isModified ? KEYS[key] : undefined;
  if (!answer) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  answer();
}

registerEscapeLayer({
  id: "console-cues",
  tier: "substate",
  isActive: () => browsing !== null,
  dismiss: exitCueBrowse,
});
