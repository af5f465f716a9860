import { watchLayout } from "../../core/frame.ts";
import { publish } from "../../core/pageGlobals.ts";
import { announce } from "../../core/windowEvents.ts";
import { findElementByUid } from "../../score/findElementByUid.ts";
import { isRendered } from "../../score/isRendered.ts";
import { boxOnScreen } from "../../score/svgCoords.ts";
import { onProject } from "../../state/projectLife.ts";
import { transport } from "../../state/transport.ts";
import { onRelocate } from "../../transport/jumps/relocate.ts";
import { velmoraAnimRegistry } from "../registry.ts";
import { type Movement, meets, middleOf, type Point } from "./movement.ts";
import { type Meeting, type ProbePart, type ProbeTarget, velmoraProbeTargets } from "./probeTargets.ts";

/** In each frame, fires what an object has come upon since the one before. */

interface Sample {
  readonly element: Element;
  readonly place: Point;
  /** Milliseconds of the page's monotonic clock. */
  readonly at: number;
}

/** Where each object was at the last look. */
const samples = new Map<string, Sample>();
/** After a load or a jump, things are where they are: what an object then lies on, it has not come upon. */
let unsettled = new Set<string>();

/** Objects that are no animation. To search the document for them in each frame would be too much. */
const others = new Map<string, Element | null>();
const SEARCH_MS = 500;
let searchedAt = Number.NEGATIVE_INFINITY;

function look(now: number): (() => void) | undefined {
  if (transport.suppressCueTriggers || transport._isTeleporting) {
    forgetPlaces();
    return undefined;
  }
  if (now - searchedAt > SEARCH_MS) {
    others.clear();
    searchedAt = now;
  }
  const fires: (() => void)[] = [];
  for (const [source, targets] of velmoraProbeTargets) {
    const movement = followSource(source, now);
    if (!movement) continue;
    const isSettled = !unsettled.delete(source);
    for (const target of targets) {
      for (const { element, fire, meeting } of partsOf(target)) {
        const isEntered = hasEntered(element, meeting, movement);
        if (!isEntered || !isSettled || (target.once && meeting.fired)) continue;
        meeting.fired = true;
        fires.push(() => meet(source, element, fire));
      }
    }
  }
  if (fires.length === 0) return undefined;
  return () => {
    for (const fire of fires) fire();
  };
}

function forgetPlaces(): void {
  samples.clear();
  unsettled = new Set(velmoraProbeTargets.keys());
}

/** Null while the object is not in sight. */
function followSource(uid: string, now: number): Movement | null {
  const element = velmoraAnimRegistry[uid]?.el ?? otherSource(uid);
  if (!element?.isConnected) {
    samples.delete(uid);
    return null;
  }
  const box = boxOnScreen(element);
  if (box.width === 0 && box.height === 0) return null;
  const before = samples.get(uid);
  const from = before?.element === element ? before : null;
  const place = middleOf(box);
  samples.set(uid, { element, place, at: now });
  const { width, height } = box;
  return { from: from?.place ?? null, to: place, ms: now - (from?.at ?? now), width, height };
}

function otherSource(uid: string): Element | null {
  const known = others.get(uid);
  if (known === null || known?.isConnected) return known;
  const found = findElementByUid(uid);
  others.set(uid, found);
  return found;
}

function partsOf(target: ProbeTarget): Iterable<ProbePart & { readonly meeting: Meeting }> {
  const { el, fire, parts, notes } = target;
  if (!parts) return [{ element: el, fire, meeting: target }];
  return Array.from(parts(), (part) => {
    const meeting = notes.get(part.element) ?? { inside: false, fired: false };
    notes.set(part.element, meeting);
    return { ...part, meeting };
  });
}

function hasEntered(element: Element, meeting: Meeting, movement: Movement): boolean {
  const box = boxOnScreen(element);
  const isShown = box.width > 0 || box.height > 0;
  const place = middleOf(box);
  const { place: before = place, inside: wasInside } = meeting;
  meeting.inside = isShown && meets(movement, box, { x: place.x - before.x, y: place.y - before.y });
  meeting.place = place;
  return meeting.inside && !wasInside && isRendered(element);
}

function meet(source: string, target: Element, fire: () => void): void {
  try {
    fire();
  } catch (error) {
    console.warn("[probe] target failed:", error);
  }
  announce("velmora:probe-hit", { source, target });
}

watchLayout(({ now }) => look(now));
onRelocate(forgetPlaces);
onProject("playable", forgetPlaces);
publish({ probeTickNow: () => look(performance.now())?.() });
