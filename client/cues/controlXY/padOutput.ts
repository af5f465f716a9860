import { hasOscOutput, sendOSC } from "../../control/oscOutput.ts";
import { PUBLISH_THROTTLE_MS, publishSignal, restoreSignal } from "../../control/publishSignal.ts";
import { tellPlace } from "../../control/roomPlaces.ts";
import type { DoneBy } from "../../core/happening.ts";
import { paced } from "../../core/pace.ts";
import type { Scope } from "../../core/scope.ts";
import { roomNow } from "../../transport/room/roomNow.ts";
import type { PadHandle } from "./padHandle.ts";
import type { PadSettings } from "./padSettings.ts";

export interface PadOutput {
  moved(handle: PadHandle, by: DoneBy): void;
}

const ROOM_INTERVAL_MS = 50;

/** Tells signals, outside software and the room where handles are. Where one comes to rest is always told. */
export function makePadOutput(
  { uid, oscInterval, oscAddr, handles }: Pick<PadSettings, "uid" | "oscInterval" | "oscAddr" | "handles">,
  scope: Scope,
): PadOutput {
  const forSignals = new Set<PadHandle>();
  const forRoom = new Set<PadHandle>();
  const messengers = new Map<PadHandle, () => void>();
  const movers = new Map<PadHandle, DoneBy>();

  const tellSignals = paced(
    PUBLISH_THROTTLE_MS,
    () => {
      const channels = [...forSignals].map(channelsOf);
      forSignals.clear();
      publishSignal("controlXY", uid, Object.assign({}, ...channels));
    },
    scope,
  );

  const tellRoom = paced(
    ROOM_INTERVAL_MS,
    () => {
      const [handle] = forRoom;
      if (!handle) return;
      forRoom.delete(handle);
      const isHeard = oscInterval === null || hasOscOutput();
      tellPlace({ kind: "xy", uid, handleId: handle.id, ...handle.place(), isHeard, at: roomNow() });
      // The other handles have their turn.
      if (forRoom.size > 0) tellRoom();
    },
    scope,
  );

  function messengerOf(handle: PadHandle): () => void {
    const known = messengers.get(handle);
    if (known) return known;
    const addr = handles.length > 1 ? `${oscAddr}/${handle.id}` : oscAddr;
    const tell = paced(
      oscInterval ?? 0,
      () => {
        const args = Object.values(handle.place());
        const own = movers.get(handle) === "here";
        sendOSC({ type: "osc_value", addr, args, timestamp: Date.now(), own });
      },
      scope,
    );
    messengers.set(handle, tell);
    return tell;
  }

  return {
    moved(handle, by) {
      if (by === "nobody") {
        restoreSignal("controlXY", uid, channelsOf(handle));
        return;
      }
      movers.set(handle, by);
      // The last one to move speaks for the whole pad.
      forSignals.delete(handle);
      forSignals.add(handle);
      tellSignals();
      if (oscInterval !== null && by !== "elsewhere") messengerOf(handle)();
      if (by === "here") {
        forRoom.add(handle);
        tellRoom();
      } else forRoom.delete(handle);
    },
  };
}

/** The values that signals hear: those of the pad, and the same under the handle's id. */
function channelsOf(handle: PadHandle): Record<string, number> {
  const place = Object.entries(handle.place());
  return Object.fromEntries([...place, ...place.map(([name, value]) => [`${handle.id}.${name}`, value])]);
}
