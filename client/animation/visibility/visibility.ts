import { makeListeners } from "../../core/listeners.ts";
import { publish } from "../../core/pageGlobals.ts";
import { onMessage, roomSettings, send } from "../../core/room.ts";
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
import { animationsOn, velmoraAnimRegistry } from "../registry.ts";
import { appear, disappear, isHidden } from "./appear.ts";
import { exchangeOf } from "./exchangeRules.ts";
import { placeBeside } from "./placeBeside.ts";
import {
  beginVisibilityState,
  dropVisibility,
  keepVisibility,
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
  /** Left out, this page alone. */
  readonly by?: By;
}

/**
 * Who shows or hides it: this page, each page by itself, another one, or the project as it opens. What the playhead
 * changes belongs to its way, and is neither told nor saved.
 */
type By = "here" | "everybody" | "room" | "opening" | "playhead";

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
  setVisibility(uid, true, options?.by ?? "here", options);
}

export function hideElement(uid: string, options?: VisibilityOptions): void {
  setVisibility(uid, false, options?.by ?? "here", options);
}

/** Answers whether it is shown now. */
export function toggleElement(uid: string, { dur = 0, by = "here" }: VisibilityOptions = {}): boolean {
  const element = elementOf(uid);
  if (!element) {
    console.warn(`[visibility] Element not found: ${uid}`);
    return false;
  }
  const visible = isHidden(element);
  setVisibility(uid, visible, by, { dur });
  return visible;
}

/** For all animations whose uid the regular expression meets. */
function setVisibilityByPattern(pattern: string, visible: boolean, options?: VisibilityOptions): void {
  const meets = new RegExp(pattern);
  for (const uid of Object.keys(velmoraAnimRegistry))
    if (meets.test(uid)) setVisibility(uid, visible, "here", options);
}

interface Passed {
  readonly before: boolean;
  readonly visible: boolean;
}

/** What the playhead has shown and hidden, by uid, and how it was before. */
const passed = new Map<string, Passed>();

/** The playhead goes elsewhere: nothing that it has changed on its way holds any longer. */
export function takeBackPassedVisibility(): void {
  const changed = [...passed];
  passed.clear();
  for (const [uid, { before }] of changed) setVisibility(uid, before, "opening");
}

/** How everything is now, by uid. */
function getVisibilitySnapshot(): VisibilityState {
  const state = structuredClone(visibilityState());
  for (const [uid, { visible }] of passed) state[uid] = { visible };
  return state;
}

/** Recalls what was shown when the snapshot was taken. */
function applyVisibilitySnapshot(snapshot: VisibilityState | null | undefined, dur = 0): void {
  if (typeof snapshot !== "object" || snapshot === null) return;
  for (const [uid, visible] of entriesOf(snapshot)) setVisibility(uid, visible, "here", { dur });
  announce("velmora:visibility-state-loaded");
}

function setVisibility(uid: string, visible: boolean, by: By, options: VisibilityOptions = {}): void {
  const { dur = 0, sourceEl } = options;
  const element = elementOf(uid);
  if (by === "playhead") {
    const before = passed.get(uid)?.before ?? !(element && isHidden(element));
    passed.set(uid, { before, visible });
  } else if (by !== "opening") passed.delete(uid);
  if (element) {
    const follow = () => {
      tellMoved({ element, isRestored: by === "opening" });
      followOverlays(element);
    };
    if (visible) {
      // An animation that waits for its cue has its own reasons not to be seen.
      const isOthers = by === "opening" && animationsOn(element).length > 0;
      appear(element, isOthers ? null : dur);
      if (sourceEl) placeBeside(element, sourceEl);
      follow();
    } else disappear(element, dur, follow);
  }
  if (by !== "opening" && by !== "playhead") keepVisibility(uid, visible);
  if (by === "here" || by === "everybody") saveVisibilityState();
  if (by === "here") {
    const { sends } = exchangeOf(presets.presetScope, roomSettings.viewSyncMode);
    if (sends) send("visibility_sync", { uid, visible, project: project.currentProject });
  }
  changes.tell({ uid, visible, element });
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
  for (const [uid, visible] of entriesOf(visibilityState())) setVisibility(uid, visible, "opening");
  announce("velmora:visibility-state-loaded");
}

onProject("opening", () => {
  passed.clear();
  beginVisibilityState();
});
onProject("playable", restoreVisibility);
// A page that is turned to brings elements of which the project remembers as well how they were.
onScanned((root) => {
  for (const [uid, visible] of entriesOf(getVisibilitySnapshot())) {
    const element = elementOf(uid);
    if (element && root.contains(element)) setVisibility(uid, visible, "opening");
  }
});
onMessage("visibility_sync", ({ uid, visible, project: of }) => {
  const { follows } = exchangeOf(presets.presetScope, roomSettings.viewSyncMode);
  if (follows && (!of || of === project.currentProject))
    setVisibility(uid, visible, "room", { dur: ROOM_FADE });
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
