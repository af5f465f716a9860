import { onMessage } from "../../core/room.ts";
import type { CueNav } from "../../parser/ast.ts";
import { transport } from "../../state/transport.ts";
import { onRelocate } from "../../transport/relocate.ts";
import { onRoomPasses } from "../../transport/roomPasses.ts";
import { tellRoom } from "../../transport/tellRoom.ts";

/**
 * `nav(jump@A, repeats:3)` goes back three times and then lets the playhead pass. A device that another one takes
 * along never meets the cue itself, so whoever counts tells the others.
 */
const navRepeatMap = new Map<string, number>();

/** Counts one more pass; answers false when there are none left. A cue without a number goes on for ever. */
export function countPass({ uid, params }: CueNav): boolean {
  const repeats = Number(params["repeats"]);
  if (!("repeats" in params) || Number.isNaN(repeats)) return true;
  const passes = (navRepeatMap.get(uid) ?? 0) + 1;
  if (passes > repeats) return false;
  navRepeatMap.set(uid, passes);
  return true;
}

/** After the jump: it has made the others forget their counts. */
export function tellPasses(): void {
  if (navRepeatMap.size === 0) return;
  const { playheadX } = transport;
  tellRoom("view_nav", { kind: "passes", params: Object.fromEntries(navRepeatMap), playheadX });
}

onMessage("view_nav", ({ kind, params }) => {
  if (kind !== "passes" || typeof params !== "object" || !params) return;
  for (const [uid, passes] of Object.entries(params)) {
    if (typeof passes === "number") navRepeatMap.set(uid, Math.max(passes, navRepeatMap.get(uid) ?? 0));
  }
});
onRoomPasses(({ jumpPasses = {} }) => {
  navRepeatMap.clear();
  for (const [uid, passes] of Object.entries(jumpPasses)) navRepeatMap.set(uid, passes);
}, tellPasses);
onRelocate(({ cause }) => {
  if (cause !== "cue" && cause !== "room clock" && cause !== "room pause") navRepeatMap.clear();
});
