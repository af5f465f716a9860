/*
 * Holds the last known state of animations and positions in two maps, both keyed by `uid`.
 * Incoming messages update the maps, and `greet` sends their contents to one member as snapshots.
 * Entries last until one of the forget functions clears them.
 */
import type { Message, MessageFields } from "../../common/messages.ts";
import { type AnimationState, afterArming } from "./animationProgress.ts";
import type { Arrival, Company, Member } from "./company.ts";

type LastPosition = NonNullable<MessageFields<"pos_sync_snapshot">["posSyncMap"]>[string];

export type Latecomers = ReturnType<typeof rememberForLatecomers>;

/** Remembers where animations, pads and faders stand, for the pages that join while they move. */
export function rememberForLatecomers(company: Company) {
  const animations = new Map<string, AnimationState>();
  const positions = new Map<string, LastPosition>();

  return {
    greet(member: Member): void {
      if (animations.size > 0) {
        company.tell(member, "anim_state_snapshot", { animStateMap: Object.fromEntries(animations) });
      }
      if (positions.size > 0) {
        company.tell(member, "pos_sync_snapshot", { posSyncMap: Object.fromEntries(positions) });
      }
    },

    arm({ message }: Arrival<"arm_sync">): void {
      animations.set(message.uid, afterArming(animations.get(message.uid) ?? {}, message, Date.now()));
    },

    heartbeat({ message }: Arrival<"anim_pos_sync">): void {
      const startedAt = Date.now();
      for (const [uid, { t }] of Object.entries(message.positions)) {
        const known = animations.get(uid);
        // A heartbeat neither adds an animation nor sets a stopped one going: without a known
        // "running" state it is passed over.
        if (known?.state !== "running" || typeof t !== "number") continue;
        animations.set(uid, { ...known, startedAt, resumeT: t, lastKnownT: t });
      }
    },

    toggleOsc({ message: { uid, oscEnabled, clientColor } }: Arrival<"osc_toggle_sync">): void {
      // Spreading an `undefined` colour would wipe out the known one, so without a colour the key
      // is left out.
      const oscColor = clientColor ? { oscColor: clientColor } : {};
      animations.set(uid, { ...animations.get(uid), oscEnabled, ...oscColor });
    },

    move({ message }: Arrival<"pos_sync">): void {
      const { uid, kind, t, oscEnabled, oscColor } = message;
      const last: LastPosition = { kind, t, oscEnabled, oscColor };
      // An "xy" message carries one handle, so the others are taken over from the last position;
      // other kinds replace it whole.
      positions.set(
        uid,
        kind === "xy" ? { ...last, handles: handlesAfter(positions.get(uid), message) } : last,
      );
    },

    forgetAnimations: () => animations.clear(),

    forget(): void {
      animations.clear();
      positions.clear();
    },
  };
}

function handlesAfter(known: LastPosition | undefined, { handleId, x, y, p }: Message<"pos_sync">) {
  // Compared with `undefined`, since 0 is a valid coordinate. An incomplete message leaves the
  // known handles as they are.
  if (!handleId || x === undefined || y === undefined) return known?.handles ?? {};
  return { ...known?.handles, [handleId]: { x, y, p: p ?? undefined } };
}
