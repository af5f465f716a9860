import { makeListeners } from "../../core/listeners.ts";
import { publish } from "../../core/pageGlobals.ts";
import { onMessage, roomSettings, send } from "../../core/room.ts";
import type { Scope } from "../../core/scope.ts";
import { announce } from "../../core/windowEvents.ts";
import { unwindsWithPlayhead } from "../../engine/crossing.ts";
import { onScanned } from "../../engine/scanHooks.ts";
import { cueParameter } from "../../parser/cueParameter.ts";
import { findElementByUid } from "../../score/findElementByUid.ts";
import { tellMoved } from "../../score/movedElements.ts";
import { followOverlays } from "../../score/overlays.ts";
import { cueState } from "../../state/cueState.ts";
import { presets } from "../../state/presetScope.ts";
import { project } from "../../state/project.ts";
import { onProject } from "../../state/projectLife.ts";
import { setShownElements } from "../../state/shownElements.ts";
import { velmoraAnimRegistry } from "../registry.ts";
import { appear, disappear, isHidden, leaveAsDrawn } from "./appear.ts";
import { exchangeOf } from "./exchangeRules.ts";
import { placeBeside } from "./placeBeside.ts";
import {
  beginVisibilityState,
  dropVisibility,
  keepVisibility,
  keptVisibility,
  loadVisibilityState,
  saveVisibilityState,
  type VisibilityState,
  visibilityState,
} from "./visibilityState.ts";

/** Shows and hides elements by their uids: panels, controls, parts of a score. */
export interface VisibilityOptions {
  /** Seconds in which it appears or goes. */
  readonly dur?: number;
  /** It is shown beside this element. */
  readonly sourceEl?: Element | null;
  /** Whose choice the project keeps; left out, this page's alone. */
  readonly by?: Chooser;
  /** It is no choice, but holds for as long as the score says so. */
  readonly held?: Hold;
}

/** This page, each page by itself, or another one. */
type Chooser = "here" | "everybody" | "room";

export interface Hold {
  readonly until: Scope;
  /**
   * What is "met" has just happened, and counts more than what hands have chosen before. "look" is how the score looks as it
   * stands, and "first look" gives way to what the project remembers, too.
   */
  readonly as: "first look" | "look" | "met";
}

export interface VisibilityChange {
  readonly uid: string;
  readonly visible: boolean;
  /** Null where the uid names no element of this page. */
  readonly element: Element | null;
}

const ROOM_FADE = 0.3;

const changes = makeListeners<[VisibilityChange]>("[visibility] What follows an element failed:");

/**
 * Called at each change, before an element that fades has gone. What is laid over elements by `layOver` goes and comes
 * with them anyway.
 */
export const onVisibility = changes.add;

export function showElement(uid: string, options?: VisibilityOptions): void {
  setVisibility(uid, true, options);
}

export function hideElement(uid: string, options?: VisibilityOptions): void {
  setVisibility(uid, false, options);
}

/** Answers whether it is shown now. */
export function toggleElement(uid: string, { sourceEl: _, ...options }: VisibilityOptions = {}): boolean {
  const element = elementOf(uid);
  if (!element) {
    console.warn(`[visibility] Element not found: ${uid}`);
    return false;
  }
  const visible = isHidden(element);
  setVisibility(uid, visible, options);
  return visible;
}

/** For all animations whose uid the regular expression meets. */
function setVisibilityByPattern(pattern: string, visible: boolean, options?: VisibilityOptions): void {
  const meets = new RegExp(pattern);
  for (const uid of Object.keys(velmoraAnimRegistry))
    if (meets.test(uid)) setVisibility(uid, visible, options);
}

interface Word {
  readonly visible: boolean;
  readonly isFirstLook: boolean;
}

/** What the score says of each element, by uid and in the order in which it was said. */
const words = new Map<string, readonly Word[]>();
/** Of these, performers have the last word. */
const chosen = new Set<string>();

/** Undefined for what stands as it was drawn. */
function wantedNow(uid: string): boolean | undefined {
  const kept = keptVisibility(uid);
  return chosen.has(uid) ? kept : (lastWord(uid) ?? kept ?? words.get(uid)?.at(-1)?.visible);
}

function lastWord(uid: string): boolean | undefined {
  return words.get(uid)?.findLast(({ isFirstLook }) => !isFirstLook)?.visible;
}

function setVisibility(uid: string, visible: boolean, options: VisibilityOptions = {}): void {
  const { by = "here", held } = options;
  if (held) say(uid, visible, held);
  else choose(uid, visible, by);
  show(uid, { ...options, isRestored: held !== undefined && held.as !== "met" });
}

function say(uid: string, visible: boolean, { until, as }: Hold): void {
  const word = { visible, isFirstLook: as === "first look" };
  words.set(uid, [...(words.get(uid) ?? []), word]);
  if (as === "met") chosen.delete(uid);
  until.add(() => {
    const before = wantedNow(uid);
    const others = words.get(uid)?.filter((other) => other !== word) ?? [];
    if (others.length > 0) words.set(uid, others);
    else words.delete(uid);
    if (wantedNow(uid) !== before) show(uid, { isRestored: true });
  });
}

function choose(uid: string, visible: boolean, by: Chooser): void {
  chosen.add(uid);
  keepVisibility(uid, visible);
  if (by !== "room") saveVisibilityState();
  if (by !== "here") return;
  const { sends } = exchangeOf(presets.presetScope, roomSettings.viewSyncMode);
  if (sends) send("visibility_sync", { uid, visible, project: project.currentProject });
}

interface Showing extends Pick<VisibilityOptions, "dur" | "sourceEl"> {
  /** Nothing has happened: it is put back. */
  readonly isRestored?: boolean;
}

function show(uid: string, { dur = 0, sourceEl, isRestored = false }: Showing): void {
  const element = elementOf(uid);
  const wanted = wantedNow(uid);
  if (element) {
    const follow = () => {
      tellMoved({ element, isRestored });
      followOverlays(element);
    };
    if (wanted === false) disappear(element, dur, follow);
    else {
      if (wanted) appear(element, dur);
      else leaveAsDrawn(element);
      if (wanted && sourceEl) placeBeside(element, sourceEl);
      follow();
    }
  }
  changes.tell({ uid, visible: wanted ?? !(element && isHidden(element)), element });
}

/** How everything is now that the score or a performer has shown or hidden, by uid. */
function getVisibilitySnapshot(): VisibilityState {
  const state = structuredClone(visibilityState());
  for (const uid of words.keys()) {
    const visible = lastWord(uid);
    if (visible !== undefined && !chosen.has(uid)) state[uid] = { visible };
  }
  return state;
}

/** Recalls what was shown when the snapshot was taken. */
function applyVisibilitySnapshot(snapshot: VisibilityState | null | undefined, dur = 0): void {
  if (typeof snapshot !== "object" || snapshot === null) return;
  for (const [uid, visible] of entriesOf(snapshot)) setVisibility(uid, visible, { dur });
  announce("velmora:visibility-state-loaded");
}

function elementOf(uid: string): SVGElement | HTMLElement | null {
  const element = velmoraAnimRegistry[uid]?.el ?? findElementByUid(uid);
  return element instanceof SVGElement || element instanceof HTMLElement ? element : null;
}

function entriesOf(state: VisibilityState): [uid: string, visible: boolean][] {
  return Object.entries(state).flatMap(([uid, { visible }]) =>
    typeof visible === "boolean" ? [[uid, visible]] : [],
  );
}

/** What the playhead does anyway when it comes there is no choice of a performer, whoever has saved it. */
function isOnTheWay(uid: string, visible: boolean): boolean {
  return cueState.cues.some(
    ({ ast }) =>
      ast.type === "cueUi" &&
      unwindsWithPlayhead(ast) &&
      cueParameter(ast, "uid") === uid &&
      (cueParameter(ast, "visible") ?? visible) === visible,
  );
}

/** Puts everything back as the project was left. Nothing has happened, so nobody is told. */
async function restoreVisibility(): Promise<void> {
  if (!(await loadVisibilityState())) return;
  for (const [uid, visible] of entriesOf(visibilityState()))
    if (isOnTheWay(uid, visible)) dropVisibility(uid);
  for (const uid of Object.keys(visibilityState())) show(uid, { isRestored: true });
  announce("velmora:visibility-state-loaded");
}

onProject("opening", () => {
  words.clear();
  chosen.clear();
  beginVisibilityState();
});
onProject("playable", restoreVisibility);
// A page that is turned to brings elements of which the project remembers as well how they were.
onScanned((root) => {
  for (const uid of new Set([...words.keys(), ...Object.keys(visibilityState())]))
    if (root.contains(elementOf(uid))) show(uid, { isRestored: true });
});
onMessage("visibility_sync", ({ uid, visible, project: of }) => {
  const { follows } = exchangeOf(presets.presetScope, roomSettings.viewSyncMode);
  if (follows && (!of || of === project.currentProject))
    setVisibility(uid, visible, { by: "room", dur: ROOM_FADE });
});
setShownElements({ snapshot: getVisibilitySnapshot, apply: applyVisibilitySnapshot });
publish({
  velmoraVisibility: {
    hide: hideElement,
    show: showElement,
    toggle: toggleElement,
    setByPattern: setVisibilityByPattern,
    saveState: saveVisibilityState,
    loadState: restoreVisibility,
  },
  _loadVisibilityState: restoreVisibility,
  _getVisibilitySnapshot: getVisibilitySnapshot,
  _applyVisibilitySnapshot: applyVisibilitySnapshot,
});
