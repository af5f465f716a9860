/*
 * Handles speed cues in two ways. Ahead of playing, a drawing is scanned for places where the
 * speed changes, so that the speed at a place can be looked up without its cue having fired. When
 * a cue does fire, it either starts a ramp from the current speed or changes the speed at once and
 * tells the room. Values in cues are multiples of the project's base speed.
 */
import { cueTextOf } from "../engine/cueText.ts";
import { defineCue } from "../engine/defineCue.ts";
import { readCues } from "../engine/scanCues.ts";
import type { CueOf } from "../parser/ast.ts";
import { playedSpanOf } from "../score/worldCoords.ts";
import { transport } from "../state/transport.ts";
import { tellRoom } from "../transport/room/tellRoom.ts";
import { changeSpeed } from "../transport/speed/speed.ts";
import type { SpeedMarker, SpeedRampPlace } from "../transport/speed/speedMap.ts";
import { setSpeedRampMap } from "../transport/speed/speedMarkers.ts";
import { handleSpeedRamp, handleSpeedRampOverElement } from "../transport/speed/speedRamp.ts";

/** `speed(2)` and `speed(value:2)` hold from their place on; a value further back only counts when the cue fires. */
const NUMBER_FIRST = /^(?:cue:)?speed\s*\(\s*(?:value\s*:\s*)?-?[\d.]/i;

/**
 * Only a coarse net, in any letter case: it also catches texts that merely contain the word. The
 * parsed type decides later.
 */
export const SPEEDS = "[data-velmora*='speed' i], [id^='speed(' i]";

/** Reads where a drawing changes its speed, as far as it is shown. Its ramps are taken up at once, its markers are the answer. */
export function extractSpeedCues(drawing: Element | null): SpeedMarker[] {
  const markers: SpeedMarker[] = [];
  const ramps: SpeedRampPlace[] = [];
  for (const element of drawing?.querySelectorAll(SPEEDS) ?? []) {
    for (const { cue, expression } of readCues(element, cueTextOf(element) ?? "")) {
      // A value of 0 or none gives no place, and neither does an expression that does not start
      // with a number.
      if (cue.type !== "cueSpeed" || !cue.value || !NUMBER_FIRST.test(expression)) continue;
      const span = playedSpanOf(element);
      if (!span) continue;
      const place = { position: span.from, multiplier: cue.value, rawId: expression };
      // Any duration, in seconds or "edge", makes it a ramp. Only its start and target multiple
      // are noted.
      if (cue.dur === null) markers.push({ ...place, element, uid: uidOf(cue), loop: cue.loop, applied: 0 });
      else ramps.push(place);
    }
  }
  // This runs with an empty list too, so a drawing without ramps, or none at all, replaces the
  // ramps of the one before.
  setSpeedRampMap(ramps.sort(byPosition));
  console.log(`[cueSpeed] ${markers.length} speed markers`);
  return markers.sort(byPosition);
}

function byPosition(a: SpeedRampPlace, b: SpeedRampPlace): number {
  return a.position - b.position;
}

function uidOf({ uid }: CueOf<"cueSpeed">): string | null {
  return uid === null ? null : String(uid);
}

defineCue("cueSpeed", {
  fire({ value, dur, ease }, { element }) {
    const start = transport.speedMultiplier;
    // Without a value the ramp ends where it starts. A base of 0 counts as 1.
    const end = value === null ? start : value * (transport.baseSpeedMultiplier || 1);
    // With "edge" but no element there is nothing to measure the ramp by, so the value applies at
    // once.
    if (dur === "edge" && element) handleSpeedRampOverElement(start, end, element, ease);
    else if (typeof dur === "number" && dur > 0) handleSpeedRamp(start, end, dur, ease);
    else if (value !== null) handleSpeedCue(value);
  },
});

/** Changes the speed at once, here and in the room. */
function handleSpeedCue(cueSpeed: number): void {
  const baseMultiplier = transport.baseSpeedMultiplier || 1;
  const multiplier = cueSpeed * baseMultiplier;
  if (!Number.isFinite(multiplier) || multiplier === 0) return;
  // A difference this small is rounding, as between 0.9 and 3 * 0.3, and is not worth a message to
  // the room.
  if (Math.abs(multiplier - transport.speedMultiplier) < 0.001) return;
  changeSpeed(multiplier);
  const { playheadX } = transport;
  tellRoom("set_speed_multiplier", { multiplier, cueSpeed, baseMultiplier, playheadX, t: Date.now() });
}
