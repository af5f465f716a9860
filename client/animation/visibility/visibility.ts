import type { DoneBy } from "../../core/happening.ts";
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
import { appear, disappear, isAsDrawn, isHidden, leaveAsDrawn } from "./appear.ts";
import { exchangeOf } from "./exchangeRules.ts";
import { placeBeside, putBack } from "./placeBeside.ts";
import { hasSpeaker, onUnspoken } from "./speakers.ts";
import {
  beginVisibilityState,
  dropVisibility,
  keepOwnVisibility,
  keepVisibility,
  loadVisibilityState,
  saveVisibilityState,
  type VisibilityState,
  visibilityState,
} from "./visibilityState.ts";
import {
  choose,
  forgetChoice,
  forgetWords,
  type Saying,
  say,
  uidsOnTheWay,
  uidsSpokenOf,
  type Word,
  wantedOf,
} from "./words.ts";

/** Shows and hides elements by their uids: panels, controls, parts of a score. */
export interface VisibilityOptions {
  /** Seconds in which it appears or goes. */
  readonly dur?: number;
  /** It is shown beside this element. */
  readonly sourceEl?: Element | null;
  /** Whose choice it is; left out, this page's alone, which the project keeps if the others hear of it. */
  readonly by?: DoneBy;
  /** It is no choice, but holds for as long as the score says so. */
  readonly held?: Hold;
}

export interface Hold {
  readonly until: Scope;
  readonly as: Saying;
}

export interface VisibilityChange {
  readonly uid: string;
  readonly visible: boolean;
  /** Null where the uid names no element of this page. */
  readonly element: Element | null;
}

const ROOM_FADE = 0.3;

const changes = makeListeners<[VisibilityChange]>("[visibility] What follows an element failed:");

/** Called at each change, before an element that fades has gone. What `layOver` lays over it goes along anyway. */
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

function setVisibility(uid: string, visible: boolean, options: VisibilityOptions = {}): void {
  const { by = "here", held, dur, sourceEl } = options;
  const word = { visible, sourceEl };
  if (held) hold(uid, word, held);
  else keep(uid, word, by);
  show(uid, { dur, isRestored: held !== undefined && held.as !== "met" });
}

function hold(uid: string, word: Word, { until, as }: Hold): void {
  const takeBack = say(uid, word, as);
  until.add(() => {
    const before = wantedOf(uid);
    takeBack();
    const now = wantedOf(uid);
    if (now?.visible !== before?.visible || now?.sourceEl !== before?.sourceEl)
      show(uid, { isRestored: true });
  });
}

function keep(uid: string, word: Word, by: DoneBy): void {
  const { visible } = word;
  const { sends } = exchangeOf(presets.presetScope, roomSettings.viewSyncMode);
  const choice = { visible, ...(hasSpeaker(uid) && { byCue: true }) };
  choose(uid, word);
  onUnspoken(uid, () => drop(uid));
  if (by === "here" && !sends) {
    keepOwnVisibility(uid, choice);
    return;
  }
  keepVisibility(uid, choice);
  if (by !== "elsewhere") saveVisibilityState();
  if (by === "here") send("visibility_sync", { uid, visible, project: project.currentProject });
}

/** Forgets what was chosen for an element: no cue could bring it back any more. */
function drop(uid: string): void {
  forgetChoice(uid);
  dropVisibility(uid);
  show(uid, { isRestored: true });
}

interface Showing {
  /** Seconds. */
  readonly dur?: number | undefined;
  /** Nothing has happened: it is put back. */
  readonly isRestored: boolean;
}

function show(uid: string, { dur = 0, isRestored }: Showing): void {
  const element = elementOf(uid);
  const { visible, sourceEl } = wantedOf(uid) ?? {};
  if (element) {
    const follow = () => {
      tellMoved({ element, isRestored });
      followOverlays(element);
    };
    if (visible === false) disappear(element, dur, follow);
    else {
      if (visible) appear(element, dur);
      else leaveAsDrawn(element);
      if (sourceEl) placeBeside(element, sourceEl);
      else if (isRestored) putBack(element);
      follow();
    }
  }
  changes.tell({ uid, visible: visible ?? !(element && isHidden(element)), element });
}

/** How everything is now, by uid. */
function getVisibilitySnapshot(): VisibilityState {
  const state = structuredClone(visibilityState());
  for (const uid of uidsOnTheWay()) state[uid] = { visible: wantedOf(uid)?.visible };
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

/** Whether the playhead does this anyway when it comes there: then it is no choice of a performer, whoever has saved it. */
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
  const isRead = await loadVisibilityState();
  // Each asking copies all of it, which may be tens of thousands.
  const saved = visibilityState();
  if (!isRead && Object.keys(saved).length === 0) return;
  for (const [uid, visible] of entriesOf(saved))
    if (isOnTheWay(uid, visible) || (saved[uid]?.byCue && !hasSpeaker(uid))) dropVisibility(uid);
  for (const [uid, { byCue }] of Object.entries(visibilityState())) {
    show(uid, { isRestored: true });
    if (byCue) onUnspoken(uid, () => drop(uid));
  }
  announce("velmora:visibility-state-loaded");
}

onProject("opening", () => {
  forgetWords();
  beginVisibilityState();
});
onProject("playable", restoreVisibility);
// A page that is turned to, or a save, brings elements of which others have spoken already.
onScanned((root) => {
  for (const uid of uidsSpokenOf()) {
    const element = elementOf(uid);
    if (element && root.contains(element) && isAsDrawn(element)) show(uid, { isRestored: true });
  }
});
onMessage("visibility_sync", ({ uid, visible, project: of }) => {
  const { follows } = exchangeOf(presets.presetScope, roomSettings.viewSyncMode);
  if (follows && (!of || of === project.currentProject))
    setVisibility(uid, visible, { by: "elsewhere", dur: ROOM_FADE });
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
