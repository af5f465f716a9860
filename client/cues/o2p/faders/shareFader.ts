import { within01 } from "../../../../common/within01.ts";
import { type AnimCfg, isOscEnabled } from "../../../animation/animCfg.ts";
import { takeOsc } from "../../../animation/toggles/toggles.ts";
import { hasOscOutput } from "../../../control/oscOutput.ts";
import {
  knownPlaces,
  notePlace,
  onRoomPlace,
  type RoomPlace,
  tellPlace,
} from "../../../control/roomPlaces.ts";
import { makeListeners } from "../../../core/listeners.ts";
import { paced } from "../../../core/pace.ts";
import { makeScope, type Scope } from "../../../core/scope.ts";
import { ownColor } from "../../../state/identity.ts";
import { roomNow } from "../../../transport/room/roomNow.ts";
import type { MovedBy } from "../positionOutput.ts";

/** Milliseconds between two words on one fader. The last one of a movement is always said. */
const LEAST_MS = 50;

const ENDLESS = makeScope();

/** What this page has moved: a drawing and a page may show the same fader. */
const moves = makeListeners<[uid: string, t: number, element: Element]>("[o2p] A fader does not follow:");

/** Keeps a fader where the room has it, and tells the room where this page has put it. Positions are 0..1. */
export function shareFader(
  element: Element,
  cfg: AnimCfg,
  scope: Scope,
  follow: (t: number, by: MovedBy) => void,
) {
  const { uid, oscToggle } = cfg;
  let more: Partial<RoomPlace> = {};
  const lastPlace = () => placeOf(knownPlaces("o2p", uid)[0]);
  const say = paced(
    LEAST_MS,
    () => {
      const t = lastPlace();
      if (t === undefined) return;
      const isHeard = !isOscEnabled(cfg) || hasOscOutput();
      const osc = oscToggle ? { oscEnabled: cfg._oscEnabled ?? false, ...more } : {};
      more = {};
      tellPlace({ kind: "o2p", uid, t, isHeard, at: roomNow(), ...osc });
    },
    // A page may be put away at the end of a movement.
    ENDLESS,
  );
  scope.add(
    onRoomPlace((place) => {
      if (place.kind !== "o2p" || place.uid !== uid) return;
      const t = placeOf(place);
      if (t !== undefined) follow(t, place.isRestored ? "nobody" : place.isHeard ? "elsewhere" : "everybody");
      if (typeof place.oscEnabled === "boolean") takeOsc(uid, place.oscEnabled, place.oscColor, false);
    }),
  );
  scope.add(
    moves.add((moved, t, by) => {
      if (moved === uid && by !== element) follow(t, "elsewhere");
    }),
  );
  if (oscToggle)
    element.addEventListener(
      "velmora-osc-toggle",
      (event) => {
        if ((event as CustomEvent<{ uid?: string } | null>).detail?.uid !== uid) return;
        more = { oscColor: ownColor() };
        say();
      },
      { signal: scope.signal },
    );
  return {
    lastPlace,
    /** `isForAll` is false for what every page does by itself. */
    tell(t: number, isForAll: boolean) {
      notePlace({ kind: "o2p", uid, t });
      moves.tell(uid, t, element);
      if (isForAll) say();
    },
  };
}

/** Another page may say anything. */
function placeOf(place: RoomPlace | undefined): number | undefined {
  const t = place?.t;
  return typeof t === "number" && Number.isFinite(t) ? within01(t) : undefined;
}
