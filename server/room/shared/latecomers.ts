import type { AnimationState } from "../../../common/animationProgress.ts";
import type { MessageFields } from "../../../common/messages.ts";
import { hasRoomFor } from "../../hasRoomFor.ts";
import type { Arrival, Company, Member } from "../people/company.ts";
import { afterArming, countsOf } from "./animationProgress.ts";

type LastPosition = NonNullable<MessageFields<"pos_sync_snapshot">["posSyncMap"]>[string];
type Played = NonNullable<MessageFields<"pos_sync_snapshot">["played"]>;

const MOST_HANDLES = 500;
/** By then, the page that leads has heard what another one has begun. */
const HEARD_MS = 500;

export type Latecomers = ReturnType<typeof rememberForLatecomers>;

/** Remembers where animations, pads and faders stand, for the pages that join while they move. */
export function rememberForLatecomers(company: Company) {
  const animations = new Map<string, AnimationState>();
  const positions = new Map<string, LastPosition>();
  let played: Played = {};

  function place(move: MessageFields<"pos_sync">): void {
    const { uid, kind, t, p, oscEnabled, oscColor } = move;
    if (!hasRoomFor(positions, uid)) return;
    const known = positions.get(uid);
    const last: LastPosition = { kind, t, oscEnabled, oscColor };
    positions.set(
      uid,
      kind === "xy" ? { ...last, handles: handlesAfter(known, move) } : { ...last, p: p ?? known?.p },
    );
  }

  function tellPlaces(member: Member): void {
    company.tell(member, "pos_sync_snapshot", { posSyncMap: Object.fromEntries(positions), played });
  }

  /** What performers have switched stays. */
  function forgetRun(uid: string, { oscEnabled, oscColor }: AnimationState): void {
    if (oscEnabled === undefined) animations.delete(uid);
    else animations.set(uid, { oscEnabled, oscColor });
  }

  return {
    tellPlaces,

    /** Also of nothing: who comes from another project still has what was true there. */
    greet(member: Member): void {
      const animStateMap = Object.fromEntries(animations);
      company.tell(member, "anim_state_snapshot", { animStateMap, now: Date.now() });
      tellPlaces(member);
    },

    arm({ message }: Arrival<"arm_sync">): void {
      if (!hasRoomFor(animations, message.uid)) return;
      animations.set(message.uid, afterArming(animations.get(message.uid) ?? {}, message, Date.now()));
    },

    heartbeat({ message }: Arrival<"anim_pos_sync">): void {
      const startedAt = Date.now();
      const saidAt = startedAt - (message.at ? performance.now() - message.at : 0);
      for (const [uid, position] of Object.entries(message.positions)) {
        const { t } = position;
        const known = animations.get(uid);
        const isHeard = saidAt - (known?.startedAt ?? Number.NEGATIVE_INFINITY) > HEARD_MS;
        if (known && position.isOver && isHeard) forgetRun(uid, known);
        if (known?.state !== "running" || typeof t !== "number" || position.isOver) continue;
        animations.set(uid, { ...known, ...countsOf(position), startedAt, resumeT: t, lastKnownT: t });
      }
    },

    toggleOsc({ message: { uid, oscEnabled, clientColor } }: Arrival<"osc_toggle_sync">): void {
      if (!hasRoomFor(animations, uid)) return;
      const oscColor = clientColor ? { oscColor: clientColor } : {};
      animations.set(uid, { ...animations.get(uid), oscEnabled, ...oscColor });
    },

    move: ({ message }: Arrival<"pos_sync">) => place(message),

    /** A preset has moved many at once, or a sequence of them has begun or ended. */
    rest({ message }: Arrival<"xy_preset_sync" | "o2p_preset_sync">): void {
      const kind = message.type === "xy_preset_sync" ? "xy" : "o2p";
      const isPlayed = message.name === played[kind]?.name;
      if (message.action === "play") played = { ...played, [kind]: message };
      else if (message.action === "stop" && isPlayed) played = { ...played, [kind]: undefined };
      // From a page that has yet to hear of its end.
      else if (message.action === "step" && !isPlayed) return;
      for (const [uid, { t, p, handles = {} }] of Object.entries(message.rests ?? {})) {
        const { oscEnabled, oscColor } = positions.get(uid) ?? {};
        const fader = { uid, kind, oscEnabled, oscColor } as const;
        if (kind === "o2p") place({ ...fader, t, p });
        for (const [handleId, at] of Object.entries(handles)) place({ ...fader, handleId, ...at });
      }
    },

    forgetAnimations: () => animations.clear(),

    forgetRuns(): void {
      for (const [uid, known] of animations) forgetRun(uid, known);
    },
  };
}

function handlesAfter(known: LastPosition | undefined, { handleId, x, y, p }: MessageFields<"pos_sync">) {
  const handles = known?.handles ?? {};
  if (!handleId || x === undefined || y === undefined) return handles;
  if (!(handleId in handles) && Object.keys(handles).length >= MOST_HANDLES) return handles;
  return { ...handles, [handleId]: { x, y, p: p ?? undefined } };
}
