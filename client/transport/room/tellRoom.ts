import type { MessageFields } from "../../../common/messages.ts";
import { makeContext } from "../../core/context.ts";
import { asNow, isOfItself } from "../../core/ofItself.ts";
import { isTransportIsolated, send } from "../../core/room.ts";
import { roomNow } from "./roomNow.ts";
import { serverClock } from "./serverClock.ts";

type Move =
  | "play"
  | "pause"
  | "jump"
  | "set_speed_multiplier"
  | "cue_pause"
  | "dismiss_pause_countdown"
  | "resume_after_pause"
  | "view_nav"
  | "xy_preset_sync"
  | "o2p_preset_sync";

/** Ms of the room's clock; null for the present. */
const meant = makeContext<number | null>(null);

/**
 * Tells the room what takes it elsewhere, and when that was meant: held up on its way, it may come when the room
 * has gone on, and then moves nobody. Answers whether it went out.
 */
export function tellRoom<T extends Move>(type: T, fields: MessageFields<T>): boolean {
  if (isNobodysWord()) return false;
  const now = serverClock.roughlyNow();
  const at = now === null ? undefined : Math.min(meant.get() ?? now, now);
  return send(type, { at, ...fields });
}

/** This device goes its own way, and its playhead has met what the others have met elsewhere or are still to meet. */
export const isNobodysWord = (): boolean => isTransportIsolated() && isOfItself();

/** Does what was due at `instant` of the room's clock, however late this device comes to it. */
export const asOf = meant.during;

/** When that was due which happens now, on the room's clock. */
export function dueAt(): number {
  const now = roomNow();
  return Math.min(meant.get() ?? now, now);
}

/** What follows later from something is meant as of the same moment. */
export function atThisMoment(act: () => void): () => void {
  const moment = meant.get();
  return asNow(() => asOf(moment, act));
}
