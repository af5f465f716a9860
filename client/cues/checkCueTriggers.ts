import { watchFrame } from "../core/frame.ts";
import { publish, publishState } from "../core/pageGlobals.ts";
import { type CueEntry, cueState } from "../state/cueState.ts";
import { transport } from "../state/transport.ts";
import { isScoreView } from "../state/view.ts";
import { isOnCoveredGround, onRelocate } from "../transport/relocate.ts";
import {
  type CrossingRule,
  crossesBack,
  crossesForward,
  crossingRuleOf,
  type Edges,
  isInside,
  meetsRegion,
  reverseEdgeOf,
  unwindsWithPlayhead,
} from "./crossing.ts";
import { edgesOf, refreshPlaces } from "./cuePlaces.ts";
import { fireCue } from "./fireCue.ts";

/** An OSC or MIDI cue does not fire again within this time, however the playhead trembles at its edge. */
const COOLDOWN_MS = 80;

/** What the detector remembers of a cue between frames; forgotten at every jump. */
interface Watched {
  readonly rule: CrossingRule;
  readonly reverseEdge: keyof Edges | undefined;
  readonly unwinds: boolean;
  edges: Edges;
  inside: boolean;
  firedAt: number;
}

/** Says what it has taken back, such as "reset 2 animations"; undefined when there was nothing. */
type Unwinder = (entry: CueEntry) => string | undefined;

let watched = new WeakMap<CueEntry, Watched>();
let evaluateCueIntersections = true;
const checks = new Set<() => void>();
const unwinders = new Set<Unwinder>();
const regionEnds = new Set<(entry: CueEntry) => void>();

/** Joins each look at the score, for what has its own way to meet the playhead. */
export function onCueCheck(check: () => void): void {
  checks.add(check);
}

/** Called for a cue that the playhead started and has now come back before: it returns to its start. */
export function onUnwind(unwinder: Unwinder): void {
  unwinders.add(unwinder);
}

/** Called when the playhead leaves the region of a cue, which then falls silent. */
export function onRegionEnd(end: (entry: CueEntry) => void): void {
  regionEnds.add(end);
}

/** One look at every cue of the score; fires those that the playhead has met since the last one. */
export function checkCueTriggers(): void {
  if (transport.suppressCueTriggers || transport._isTeleporting || transport.isSeeking) return;
  if (!evaluateCueIntersections || isOnCoveredGround()) return;
  for (const check of checks) check();
  const { cues } = cueState;
  refreshPlaces(cues);
  for (const entry of cues) {
    const now = edgesOf(entry);
    if (now) checkEntry(entry, now);
    else watched.delete(entry);
  }
}

/** Forgets where every cue was: those passed stay silent, those ahead fire when they are reached. */
export function resetCueEdgeTracking(): void {
  watched = new WeakMap();
  resetTriggeredCues();
}

/** Lets every cue fire again that the playhead passes from now on. */
export function resetTriggeredCues(): void {
  cueState.triggeredCues.clear();
}

function checkEntry(entry: CueEntry, now: Edges): void {
  const known = watched.get(entry);
  if (!known) {
    watched.set(entry, firstSightOf(entry, now));
    return;
  }
  const before = known.edges;
  known.edges = now;
  if (known.rule === "region") checkRegion(entry, known, meetsRegion(before, now));
  else if (known.rule === "edge") checkEdges(entry, known, before, now);
  if (known.unwinds && now.leading > 0 && before.leading <= 0) unwind(entry);
}

/** Nothing fires yet. But a jump may have landed before a cue that is still at work. */
function firstSightOf(entry: CueEntry, edges: Edges): Watched {
  const rule = crossingRuleOf(entry.ast);
  const inside = isInside(edges);
  const unwinds = unwindsWithPlayhead(entry.ast);
  if (unwinds && edges.leading > 0) unwind(entry);
  if (rule === "region" && inside) cueState.triggeredCues.add(entry.key);
  return { rule, reverseEdge: reverseEdgeOf(entry.ast), unwinds, edges, inside, firedAt: -COOLDOWN_MS };
}

function checkRegion(entry: CueEntry, known: Watched, inside: boolean): void {
  if (inside === known.inside) return;
  known.inside = inside;
  if (!inside) {
    cueState.triggeredCues.delete(entry.key);
    for (const end of regionEnds) end(entry);
    return;
  }
  const time = performance.now();
  const isMessage = entry.ast.type === "cueOsc" || entry.ast.type === "cueMidi";
  if (isMessage && time - known.firedAt < COOLDOWN_MS) return;
  known.firedAt = time;
  cueState.triggeredCues.add(entry.key);
  fire(entry);
}

function checkEdges(entry: CueEntry, known: Watched, before: Edges, now: Edges): void {
  if (crossesForward(before, now)) {
    if (isRepeatingNavigation(entry)) fire(entry);
    else if (!cueState.triggeredCues.has(entry.key)) {
      cueState.triggeredCues.add(entry.key);
      fire(entry);
    }
  }
  if (known.reverseEdge && crossesBack(before, now, known.reverseEdge)) {
    fire(entry);
    cueState.triggeredCues.delete(entry.key);
  }
}

function isRepeatingNavigation({ ast }: CueEntry): boolean {
  return ast.type === "cueNav" && "repeats" in ast.params;
}

function unwind(entry: CueEntry): void {
  cueState.triggeredCues.delete(entry.key);
  for (const unwinder of unwinders) {
    const done = unwinder(entry);
    if (done) console.log(`[cueTrigger] ◀ scrubbed back behind ${entry.id} — ${done}`);
  }
}

function fire({ ast, element, id }: CueEntry): void {
  const complain = (error: unknown) => console.error(`[cue] ${id} failed:`, error);
  try {
    const work = fireCue(ast, { element });
    if (work instanceof Promise) work.catch(complain);
  } catch (error) {
    complain(error);
  }
}

watchFrame("cueCrossing", () => {
  if (!isScoreView()) return;
  if (transport._skipTriggerFrame > 0) transport._skipTriggerFrame -= 1;
  else checkCueTriggers();
});
onRelocate(resetCueEdgeTracking);
publish({ checkCueTriggers, resetCueEdgeTracking, resetTriggeredCues });
publishState<{ evaluateCueIntersections: boolean }>({
  evaluateCueIntersections: {
    get: () => evaluateCueIntersections,
    set: (on) => {
      evaluateCueIntersections = on;
    },
  },
});
