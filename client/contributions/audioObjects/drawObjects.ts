import { watchFrame } from "../../core/frame.ts";
import { makeListeners } from "../../core/listeners.ts";
import { onMessage } from "../../core/room.ts";
import { makeScope, type Scope } from "../../core/scope.ts";
import { noteExtent } from "../../engine/cueRegion.ts";
import { cueUid } from "../../engine/cueUid.ts";
import { primeCueVisuals, registerCues, unregisterSingleCue } from "../../engine/registerCue.ts";
import { shouldPlayOnThisClientDSL } from "../../engine/roles.ts";
import { isSounding, isVoiceOf, stopSounds } from "../../engine/sounds.ts";
import type { CueAst } from "../../parser/ast.ts";
import { parseCueToAST } from "../../parser/parseCue.ts";
import { tellMoved } from "../../score/movedElements.ts";
import { voiceEvent } from "../../sound/voices/voices.ts";
import { onRescaled, scoreDrawing } from "../../state/geometry.ts";
import { project } from "../../state/project.ts";
import { onProject } from "../../state/projectLife.ts";
import { transport } from "../../state/transport.ts";
import { setAttributes, svgElement } from "../../ui/svgElement.ts";
import { onEditMode } from "../editMode.ts";
import { handyUnitOfDrawing, inHandyUnits } from "../handyUnit.ts";
import { areContributionsShown, onContributionsShown } from "../showContributions.ts";
import { triggerCueText } from "../triggers/playTrigger.ts";
import { type AudioObject, audioObjects } from "./audioObjects.ts";
import { type DrawnObject, dressObject, makeObject, showPlayers } from "./drawnObject.ts";
import { displayModeOf, extentOf, gainOf, sizeOf, triggerItemOf } from "./objectShape.ts";
import { setGainOf } from "./setGainOf.ts";

/**
 * Puts audio objects into the score's drawing, where each is an element with a cue like any other: the playhead plays
 * it. Only what has changed is drawn anew, and no change but one of its players ends what an object sounds.
 */
export interface LiveObject extends DrawnObject {
  object: AudioObject;
  /** Null for one that cannot be read. */
  cue: CueAst | null;
  /** What sounds of it goes by this name. */
  uid: string;
  /** The text that the engine knows, and how it meets it. */
  known: string;
  readonly scope: Scope;
}

/** Seconds in which an object falls silent that goes, or that others play from now on. */
const CUT_FADE = 0.15;

const live = new Map<string, LiveObject>();
const arrivals = makeListeners<[shown: LiveObject, scope: Scope]>("[audioObjectSVG] Not brought to life:");
/** Objects that sound, looked at with each frame until they are silent. What has changed of their cues waits for that. */
const sounding = new Set<LiveObject>();
/** Moves and scales with the drawing, and counts in handy units. */
export const objectGround = svgElement("g", { id: "velmora-audio-objects-svg-group" });

/** An object as it stands on the score; undefined while it is not shown. */
export const liveObject = (id: string): LiveObject | undefined => live.get(id);
/** Called once for each object that comes to the score; the scope ends as it goes. */
export const onObjectShown = arrivals.add;
export const liveObjects = (): Iterable<LiveObject> => live.values();

onProject("drawn", (scope) => {
  clear();
  scope.add(clear);
  scoreDrawing()?.append(objectGround);
  measureGround();
  draw(audioObjects.items().map(({ id }) => id));
});
onRescaled(() => {
  measureGround();
  if (objectGround.isConnected) draw(live.keys());
});
audioObjects.onChange((ids) => {
  if (objectGround.isConnected) draw(ids);
});
onEditMode((isOn) => objectGround.classList.toggle("is-editing", isOn));
onContributionsShown(() => draw(live.keys()));
onMessage("client_list", () => {
  for (const each of live.values()) showPlayers(each, each.object);
});

function clear(): void {
  for (const id of [...live.keys()]) remove(id);
  objectGround.remove();
}

function measureGround(): void {
  const { x = 0, y = 0 } = scoreDrawing()?.viewBox.baseVal ?? {};
  setAttributes(objectGround, { transform: `translate(${x}, ${y}) scale(${handyUnitOfDrawing()})` });
}

function draw(ids: Iterable<string>): void {
  const changed = [...ids].flatMap((id) => {
    try {
      return show(id) ?? [];
    } catch (error) {
      // Old files and other programs leave things out. The rest shows all the same.
      console.error(`[audioObjectSVG] "${id}" cannot be drawn:`, error);
      remove(id);
      return [];
    }
  });
  takeUpCues(changed);
}

/** Answers the object when its cue is another one than before. */
function show(id: string): LiveObject | null {
  const object = audioObjects.get(id);
  const text = object?.anchor?.mode === "scroll" ? triggerCueText(triggerItemOf(object)) : "";
  if (!object || !text) {
    if (object?.anchor?.mode === "scroll") console.log("[audioObjectSVG] No DSL for item:", id);
    remove(id);
    return null;
  }
  const before = live.get(id);
  const shown = before ?? { ...makeObject(id), object, cue: null, uid: "", known: "", scope: makeScope() };
  const last = shown.object;
  shown.object = object;
  dressObject(shown, object);
  noteExtent(shown.body, inHandyUnits(extentOf(object)));
  if (!before) {
    live.set(id, shown);
    objectGround.append(shown.holder);
    arrivals.tell(shown, shown.scope);
  } else if (areaOf(last) !== areaOf(object)) {
    // Whoever puts a sound under the playhead, or takes it away from there, plays nothing by that.
    tellMoved({ element: shown.holder, isRestored: true });
  }
  if (gainOf(last) !== gainOf(object)) setGainOf(shown.uid, gainOf(object));
  if (knownAs(object, text) === shown.known) return null;
  if (!isSounding(shown.uid)) return shown;
  const cue = read(text);
  if (cue && !shouldPlayOnThisClientDSL(cue)) stopSounds(shown.uid, CUT_FADE);
  sounding.add(shown);
  return null;
}

function remove(id: string): void {
  const gone = live.get(id);
  if (!gone) return;
  live.delete(id);
  sounding.delete(gone);
  gone.scope.dispose();
  unregisterSingleCue(gone.body);
  stopSounds(gone.uid, CUT_FADE);
  gone.holder.remove();
}

function takeUpCues(changed: readonly LiveObject[]): void {
  for (const each of changed) {
    const { body, object } = each;
    const text = triggerCueText(triggerItemOf(object));
    body.id = text;
    // A scan may have left the last one there.
    body.removeAttribute("data-velmora");
    const cue = read(text);
    Object.assign(each, { cue, uid: cue ? cueUid(cue, body) : "", known: knownAs(object, text) });
  }
  const met = changed.filter(({ object }) => isMet(object));
  if (met.length > 0) registerCues(met.map(({ body }) => body));
  // Whoever comes to a score hears what is under way. Whoever writes a sound there, or shows it, plays nothing by that.
  if (project._projectLoaded) for (const { body } of met) tellMoved({ element: body, isRestored: true });
  for (const { body, object } of changed) {
    if (isMet(object)) continue;
    unregisterSingleCue(body);
    if (displayModeOf(object).startsWith("waveform")) primeCueVisuals(body);
  }
}

/** Whether the playhead plays it. */
function isMet({ trigger }: AudioObject): boolean {
  return Boolean(trigger.playheadTrigger) && areContributionsShown();
}

function knownAs(object: AudioObject, text: string): string {
  return `${isMet(object) ? "met" : "tapped"} ${displayModeOf(object)} ${text}`;
}

function read(text: string): CueAst | null {
  try {
    return parseCueToAST(text);
  } catch {
    // The engine says what is wrong with it.
    return null;
  }
}

function areaOf(object: AudioObject): string {
  const { x, y } = object.placement;
  const { width, height } = sizeOf(object);
  return [x, y, width, height, extentOf(object)].join();
}

voiceEvent.on(({ uid, state }) => {
  if (!uid || state !== "play") return;
  for (const each of live.values()) {
    if (!each.uid || !isVoiceOf(uid, each.uid)) continue;
    sounding.add(each);
    each.holder.classList.toggle("is-backwards", transport.speedMultiplier < 0);
    each.holder.classList.add("is-sounding");
  }
});
watchFrame("styles", () => {
  if (sounding.size === 0) return;
  const silent = [...sounding].filter(({ uid }) => !isSounding(uid));
  for (const each of silent) {
    sounding.delete(each);
    each.holder.classList.remove("is-sounding");
  }
  takeUpCues(
    silent.filter(({ object, known }) => knownAs(object, triggerCueText(triggerItemOf(object))) !== known),
  );
});
