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
  reverseEdgeOf,
  unwindsWithPlayhead,
} from "./crossing.ts";
import { edgesOf, refreshSpans } from "./cueEdges.ts";
import { handleCueTrigger } from "./fireCue.ts";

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

type Unwinder = (entry: CueEntry) => void;
type RegionEnd = (entry: CueEntry) => void;

let watched = new Map<string, Watched>();
let evaluateCueIntersections = true;
const unwinders = new Set<Unwinder>();
const regionEnds = new Set<RegionEnd>();

/** Called for a cue that the playhead started and has now come back before: it returns to its start. */
export function onUnwind(unwinder: Unwinder): void {
  unwinders.add(unwinder);
}

/** Called when the playhead leaves the region of a cue, which then falls silent. */
export function onRegionEnd(end: RegionEnd): void {
  regionEnds.add(end);
}

/** One look at every cue of the score; fires those that the playhead has met since the last one. */
export function checkCueTriggers(): void {
  if (transport.suppressCueTriggers || transport.isSeeking || !evaluateCueIntersections) return;
  if (isOnCoveredGround()) return;
  const { cues } = cueState;
  refreshSpans(cues);
  for (const entry of cues) {
    const now = edgesOf(entry);
    if (now) checkEntry(entry, now);
  }
}

/** Forgets where every cue was: those passed stay silent, those ahead fire when they are reached. */
export function resetCueEdgeTracking(): void {
  watched = new Map();
  cueState.triggeredCues.clear();
}

function checkEntry(entry: CueEntry, now: Edges): void {
  const known = watched.get(entry.key);
  if (!known) {
    const unwinds = unwindsWithPlayhead(entry.ast);
    watched.set(entry.key, {
      rule: crossingRuleOf(entry.ast),
      reverseEdge: reverseEdgeOf(entry.ast),
      unwinds,
      edges: now,
      inside: isInside(now),
      firedAt: Number.NEGATIVE_INFINITY,
    });
    // A jump may have landed before a cue that is still at work.
    if (unwinds && now.leading > 0) unwind(entry);
    return;
  }
  const before = known.edges;
  known.edges = now;
  if (known.rule === "region") checkRegion(entry, known, isInside(now));
  else if (known.rule === "edge") checkEdges(entry, known, before, now);
  if (known.unwinds && now.leading > 0 && before.leading <= 0) unwind(entry);
}

function checkRegion(entry: CueEntry, known: Watched, inside: boolean): void {
  if (inside === known.inside) return;
  known.inside = inside;
  if (!inside) {
    for (const end of regionEnds) end(entry);
    return;
  }
  const time = performance.now();
  const trembles = time - known.firedAt < COOLDOWN_MS;
  if (trembles && (entry.ast.type === "cueOsc" || entry.ast.type === "cueMidi")) return;
  known.firedAt = time;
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
  for (const unwinder of unwinders) unwinder(entry);
}

function fire({ ast, element, id }: CueEntry): void {
  try {
    handleCueTrigger(ast, false, true, element);
  } catch (error) {
    console.error(`[cue] ${id} failed:`, error);
  }
}

watchFrame("cueCrossing", () => {
  if (!isScoreView()) return;
  if (transport._skipTriggerFrame > 0) transport._skipTriggerFrame -= 1;
  else checkCueTriggers();
});
onRelocate(resetCueEdgeTracking);
publish({ checkCueTriggers, resetCueEdgeTracking });
publishState<{ evaluateCueIntersections: boolean }>({
  evaluateCueIntersections: {
    get: () => evaluateCueIntersections,
    set: (on) => {
      evaluateCueIntersections = on;
    },
  },
});
