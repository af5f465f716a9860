import type { Message } from "../../../common/messages.ts";
import { onMessage } from "../../core/room.ts";
import { onProject } from "../../state/followedProject.ts";
import { project } from "../../state/project.ts";
import { transport } from "../../state/transport.ts";
import { adoptTempo, followRoomSpeed, heldTempo } from "../speed/speed.ts";

/**
 * A page can miss a change of speed, and two performers who change it at once each hear the other last. So what
 * the room goes on saying holds, once nothing has changed on either side for this long.
 */
const SETTLED_MS = 1000;

interface Pace {
  readonly speed: number;
  readonly tempo: number;
}

let dissent: { readonly own: Pace; readonly room: Pace; readonly since: number } | null = null;

function agree({ state, isInitialSync }: Message<"sync">): void {
  const own = { speed: transport.speedMultiplier, tempo: heldTempo() };
  // Until somebody has moved the project, the pages that open it tell the room how fast it goes.
  const isTelling = state?.isNew && project.currentProject;
  const speed = state?.project && !isTelling ? state.speedMultiplier : undefined;
  const room = speed ? { speed, tempo: state?.tempo ?? own.tempo } : null;
  if (!room || isSame(room, own)) {
    dissent = null;
    return;
  }
  const now = performance.now();
  if (!dissent || !isSame(dissent.own, own) || !isSame(dissent.room, room))
    dissent = { own, room, since: now };
  if (!isInitialSync && now - dissent.since < SETTLED_MS) return;
  adoptTempo(room.tempo);
  followRoomSpeed(room.speed, state?.passage);
}

const isSame = (one: Pace, other: Pace) => one.speed === other.speed && one.tempo === other.tempo;

onMessage("sync", agree);
onProject("another", () => adoptTempo(1));
