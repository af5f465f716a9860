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
import type { DoneBy } from "../../../core/happening.ts";
import { makeListeners } from "../../../core/listeners.ts";
import { paced } from "../../../core/pace.ts";
import { makeScope, type Scope } from "../../../core/scope.ts";
import type { FaderPlace } from "../../../presets/pathFaders.ts";
import { ownColor } from "../../../state/identity.ts";
import { roomNow } from "../../../transport/room/roomNow.ts";

/** Milliseconds between two words on one fader. The last one of a movement is always said. */
const LEAST_MS = 50;

const ENDLESS = makeScope();

/** What this page has moved: a drawing and a page may show the same fader. */
const moves = makeListeners<[uid: string, place: FaderPlace, element: Element]>(
  "[o2p] A fader does not follow:",
);

/** Keeps a fader where the room has it, and tells the room where this page has put it. */
export function shareFader(
  element: Element,
  cfg: AnimCfg,
  scope: Scope,
  follow: (place: FaderPlace, by: DoneBy) => void,
) {
  const { uid, oscToggle } = cfg;
  let more: Partial<RoomPlace> = {};
  const lastPlace = () => placeOf(knownPlaces("o2p", uid)[0]);
  const say = paced(
    LEAST_MS,
    () => {
      const place = lastPlace();
      if (!place) return;
      const isHeard = !isOscEnabled(cfg) || hasOscOutput();
      const osc = oscToggle ? { oscEnabled: cfg._oscEnabled ?? false, ...more } : {};
      more = {};
      tellPlace({ kind: "o2p", uid, ...place, isHeard, at: roomNow(), ...osc });
    },
    // A page may be put away at the end of a movement.
    ENDLESS,
  );
  scope.add(
    onRoomPlace((told, by) => {
      if (told.kind !== "o2p" || told.uid !== uid) return;
      const place = placeOf(told);
      if (place) follow(place, by);
      if (typeof told.oscEnabled === "boolean") takeOsc(uid, told.oscEnabled, told.oscColor, false);
    }),
  );
  scope.add(
    moves.add((moved, place, by) => {
      if (moved === uid && by !== element) follow(place, "elsewhere");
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
    tell(place: FaderPlace, isForAll: boolean) {
      notePlace({ kind: "o2p", uid, ...place });
      moves.tell(uid, place, element);
      if (isForAll) say();
    },
  };
}

/** Reads the place that another page names: it may say anything. */
function placeOf({ t, p }: Pick<RoomPlace, "t" | "p"> = {}): FaderPlace | undefined {
  const isNumber = (value: unknown): value is number => typeof value === "number" && Number.isFinite(value);
  if (!isNumber(t)) return undefined;
  return isNumber(p) ? { t: within01(t), p: within01(p) } : { t: within01(t) };
}
