import { onMessage } from "../../core/room.ts";
import type { CueNav } from "../../parser/ast.ts";
import { onProject } from "../../state/followedProject.ts";
import { transport } from "../../state/transport.ts";
import { isChosen, onRelocate } from "../../transport/jumps/relocate.ts";
import type { CountedJump } from "../../transport/playback.ts";
import { onRoomPasses } from "../../transport/room/roomPasses.ts";
import { tellRoom } from "../../transport/room/tellRoom.ts";

/**
 * `nav(jump@A, repeats:3)` goes back three times and then lets the playhead pass. A device that another one takes
 * along never meets the cue itself, so the one that counts tells the others.
 */
const navRepeatMap = new Map<string, number>();

/** Counts one more pass; answers null when there are none left. A cue without a number goes on for ever. */
export function countPass({ uid, params }: CueNav): CountedJump | null {
  const repeats = Number(params["repeats"]);
  if (!("repeats" in params) || Number.isNaN(repeats)) return {};
  const pass = (navRepeatMap.get(uid) ?? 0) + 1;
  if (pass > repeats) return null;
  navRepeatMap.set(uid, pass);
  return { cue: uid, pass };
}

function hearPass(uid: string, passes: number): void {
  navRepeatMap.set(uid, Math.max(passes, navRepeatMap.get(uid) ?? 0));
}

function tellPasses(): void {
  if (navRepeatMap.size === 0) return;
  const { playheadX } = transport;
  tellRoom("view_nav", { kind: "passes", params: Object.fromEntries(navRepeatMap), playheadX });
}

onMessage("view_nav", ({ kind, params }) => {
  if (kind !== "passes" || typeof params !== "object" || !params) return;
  for (const [uid, passes] of Object.entries(params)) {
    if (typeof passes === "number") hearPass(uid, passes);
  }
});
onMessage("jump", ({ cue, pass }) => {
  if (cue && pass) hearPass(cue, pass);
});
onRoomPasses(({ jumpPasses = {} }) => {
  navRepeatMap.clear();
  for (const [uid, passes] of Object.entries(jumpPasses)) navRepeatMap.set(uid, passes);
}, tellPasses);
onProject("another", () => navRepeatMap.clear());
onRelocate(({ cause }) => {
  if (isChosen(cause)) navRepeatMap.clear();
});
