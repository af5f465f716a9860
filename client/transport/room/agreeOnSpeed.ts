import type { Message } from "../../../common/messages.ts";
import { onMessage } from "../../core/room.ts";
import { transport } from "../../state/transport.ts";
import { adoptSpeed } from "../speed/speed.ts";
import { hasPlace } from "./remindRoom.ts";

/**
 * A page can miss a change of speed, and two performers who change it at once each hear the other last. So what
 * the room goes on saying holds, once nothing has changed on either side for this long.
 */
const SETTLED_MS = 1000;

let dissent: { readonly own: number; readonly room: number; readonly since: number } | null = null;

function agree({ state, isInitialSync }: Message<"sync">): void {
  const own = transport.speedMultiplier;
  // Until somebody has moved the project, pages tell the room how fast it goes.
  const isTelling = state?.isNew && hasPlace();
  const room = state?.project && !isTelling ? state.speedMultiplier : undefined;
  if (!room || room === own) {
    dissent = null;
    return;
  }
  const now = performance.now();
  if (dissent?.own !== own || dissent.room !== room) dissent = { own, room, since: now };
  if (isInitialSync || now - dissent.since >= SETTLED_MS) adoptSpeed(room);
}

onMessage("sync", agree);
