import { hasOscOutput, sendOSC } from "../../control/oscOutput.ts";
import { PUBLISH_THROTTLE_MS, publishSignal, restoreSignal } from "../../control/publishSignal.ts";
import { notePlace, type RoomPlace, tellPlace } from "../../control/roomPlaces.ts";
import { paced } from "../../core/pace.ts";
import type { Scope } from "../../core/scope.ts";
import { roomNow } from "../../transport/room/roomNow.ts";
import type { PadHandle } from "./padHandle.ts";
import type { PadSettings } from "./padSettings.ts";

/** Who has moved a handle. */
export type Mover =
  /** A performer on this page: the room and outside software hear it from here. */
  | "hand"
  /** A preset, on every page alike. */
  | "preset"
  /** Another page, which has told outside software. */
  | "room"
  /** Another page, which keeps silent towards outside software. */
  | "silentRoom";

export interface PadOutput {
  moved(handle: PadHandle, by: Mover): void;
  /** It was put back into its place. Parameters follow, and nothing has happened. */
  restored(handle: PadHandle): void;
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
  const movers = new Map<PadHandle, Mover>();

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
      tellPlace({ ...roomPlaceOf(handle), isHeard, at: roomNow() });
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
        const own = movers.get(handle) === "hand";
        sendOSC({ type: "osc_value", addr, args, timestamp: Date.now(), own });
      },
      scope,
    );
    messengers.set(handle, tell);
    return tell;
  }

  const roomPlaceOf = (handle: PadHandle): RoomPlace => ({
    kind: "xy",
    uid,
    handleId: handle.id,
    ...handle.place(),
  });

  return {
    moved(handle, by) {
      movers.set(handle, by);
      // The last one to move speaks for the whole pad.
      forSignals.delete(handle);
      forSignals.add(handle);
      tellSignals();
      if (oscInterval !== null && by !== "room") messengerOf(handle)();
      if (by === "hand") {
        forRoom.add(handle);
        tellRoom();
      } else {
        forRoom.delete(handle);
        if (by === "preset") notePlace(roomPlaceOf(handle));
      }
    },
    restored(handle) {
      restoreSignal("controlXY", uid, channelsOf(handle));
    },
  };
}

/** The values that signals hear: those of the pad, and the same under the handle's id. */
function channelsOf(handle: PadHandle): Record<string, number> {
  const place = Object.entries(handle.place());
  return Object.fromEntries([...place, ...place.map(([name, value]) => [`${handle.id}.${name}`, value])]);
}
