import { publish, publishState } from "../core/pageGlobals.ts";
import { onConnect, onMessage, send } from "../core/room.ts";
import type { CueEntry } from "../state/cueState.ts";
import { type RepeatState, repeats } from "../state/repeats.ts";
import { onRelocate } from "../transport/jumps/relocate.ts";
import { pausePlayback, togglePlay } from "../transport/playback.ts";
import { setMusicalPause } from "../transport/playState.ts";
import { onCueCheck } from "./checkCueTriggers.ts";
import { type Edges, meetsRegion } from "./crossing.ts";
import { edgesOf } from "./cueEdges.ts";
import { findCue, jumpToCueId } from "./jumpToCueId.ts";
import { type AfterPass, afterPass, isListening } from "./repeatRules.ts";

type RepeatJump = (repeat: RepeatState, id: string) => unknown;

/** Takes the score back to the start of a section; provided by a score's script. */
let executeRepeatJump: RepeatJump | undefined;

/** Where the ends of sections lay at the last look. */
let seenAt = new WeakMap<CueEntry, Edges>();

/** Counts a pass for each repeat whose end the playhead has reached, and does what follows. */
function checkRepeatEnds(): void {
  const reached = new Map<CueEntry, boolean>();
  for (const [id, repeat] of repeats.repeatStateMap) {
    const end = findCue(repeat.endId === "self" ? repeat.cueId : repeat.endId);
    if (!end) continue;
    if (!reached.has(end)) reached.set(end, isReached(end));
    if (!reached.get(end) || !isListening(repeat, Date.now())) continue;
    const next = afterPass(repeat, repeat.currentCount + 1);
    // Of two repeats that end here, one inside the other, the outer one waits until the inner one is over.
    reached.set(end, next === "play on");
    void endPass(repeat, id, next);
  }
}

function isReached(end: CueEntry): boolean {
  const now = edgesOf(end);
  if (!now) return false;
  const before = seenAt.get(end) ?? now;
  seenAt.set(end, now);
  return meetsRegion(before, now);
}

async function endPass(repeat: RepeatState, id: string, next: AfterPass): Promise<void> {
  repeat.lastTriggerTime = Date.now();
  repeat.currentCount += 1;
  updateRepeatCountDisplay(repeat.currentCount);
  if (next === "another pass") {
    if (repeat.directionMode === "p") repeat.currentlyReversing = !repeat.currentlyReversing;
    await jumpBack(repeat, id);
    return;
  }
  repeat.active = false;
  hideRepeatCountDisplay();
  if (next === "stop") {
    pausePlayback();
    setMusicalPause(true);
  } else if (next === "resume elsewhere") {
    jumpToCueId(repeat.resumeId!);
    togglePlay();
  }
}

async function jumpBack(repeat: RepeatState, id: string): Promise<void> {
  repeat.busy = true;
  try {
    await executeRepeatJump?.(repeat, id);
  } catch (error) {
    console.error(`[repeat] ❌ Error during repeat jump (${id}):`, error);
  } finally {
    repeat.busy = false;
  }
}

function updateRepeatCountDisplay(count: number): void {
  showCount(String(count));
}

function hideRepeatCountDisplay(): void {
  showCount("");
}

function showCount(text: string): void {
  const box = document.getElementById("repeat-count-box");
  if (box) box.textContent = text;
  box?.classList.toggle("hidden", text === "");
  document.getElementById("playhead")?.classList.toggle("repeating", text !== "");
}

/** This page plays on past the ends of all sections that it repeats now. */
export function endRepeats(): void {
  for (const repeat of repeats.repeatStateMap.values()) {
    if (repeat.active) Object.assign(repeat, { currentCount: repeat.count, active: false });
  }
  hideRepeatCountDisplay();
}

const UNKNOWN: RepeatState = {
  cueId: "",
  endId: "self",
  count: 1,
  currentCount: 0,
  active: false,
  ready: true,
  busy: false,
  jumpCooldownUntil: 0,
  initialJumpDone: false,
  recovered: false,
};

/** Takes the server's word on a repeat, but for what belongs to this page. */
export function handleRepeatStateUpdate(cueId: string, repeatData: Partial<RepeatState>): void {
  const before = { ...UNKNOWN, cueId, ...repeats.repeatStateMap.get(cueId) };
  const { ready, busy, jumpCooldownUntil, initialJumpDone, recovered } = before;
  const own = { ready, busy, jumpCooldownUntil, initialJumpDone, recovered };
  repeats.repeatStateMap.set(cueId, { ...before, ...repeatData, ...own });
}

onCueCheck(checkRepeatEnds);
onRelocate(() => {
  seenAt = new WeakMap();
});
function takeRepeat(cueId: string, repeatData: unknown): void {
  if (typeof repeatData === "object" && repeatData) handleRepeatStateUpdate(cueId, repeatData);
}

onConnect(() => send("get_repeat_state", {}));
onMessage("repeat_state_map", ({ repeatStateMap = {} }) => {
  for (const [cueId, repeatData] of Object.entries(repeatStateMap)) takeRepeat(cueId, repeatData);
});
onMessage("repeat_update", ({ cueId, repeatData }) => takeRepeat(cueId, repeatData));
publish({ updateRepeatCountDisplay, hideRepeatCountDisplay });
publishState<{ executeRepeatJump: RepeatJump | undefined }>({
  executeRepeatJump: {
    get: () => executeRepeatJump,
    set: (jump) => {
      executeRepeatJump = jump;
    },
  },
});
