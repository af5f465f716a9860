/*
 * Lets the preset engine move path faders by reading and writing `faderGroups`. Places are kept by
 * group and fader id, while the room knows a fader by its uid, so `nameOf` and `rests` translate.
 */
import { clamp01, fieldsOf, isNumber, onTheWay } from "./engine/places.ts";
import type { PresetTarget } from "./engine/target.ts";
import { type FaderPlace, faderGroups } from "./pathFaders.ts";

/** Faders on paths, by their groups. */
export const faderTarget: PresetTarget<FaderPlace> = {
  name: "o2p",
  label: "[o2pPresets]",
  events: "o2p",
  kinds: { preset: "o2pPreset", sequence: "o2pSequence", launcher: "o2pLauncher" },

  capture(only) {
    const groups = Object.entries(faderGroups).filter(([id]) => only === undefined || id === only);
    return Object.fromEntries(groups.map(([id, group]) => [id, group.captureState()]));
  },

  // The answer tells only whether the group exists, not whether its faders moved.
  apply(groupId, places) {
    faderGroups[groupId]?.applyPositions(places);
    return groupId in faderGroups;
  },

  between(from, to, progress) {
    // From 0.2 to 0.6 at progress 0.25 this gives 0.3.
    const t = onTheWay(from?.t ?? 0.5, to.t, progress);
    // Without a target `p` the result has none either.
    return to.p === undefined ? { t } : { t, p: onTheWay(from?.p ?? 0, to.p, progress) };
  },

  readPlace(value) {
    const { t, p } = fieldsOf(value);
    // A place needs a finite `t`; a bad `p` is merely dropped.
    return isNumber(t) ? { t: clamp01(t), ...(isNumber(p) && { p: clamp01(p) }) } : null;
  },

  nameOf(groupId, id) {
    const uid = faderGroups[groupId]?.faders[id]?.uid;
    return uid === undefined ? null : { kind: "o2p", uid };
  },

  rests: (positions) =>
    Object.fromEntries(
      Object.entries(positions).flatMap(([groupId, places]) =>
        Object.entries(places).flatMap(([id, place]) => {
          // Faders without a uid are left out.
          const uid = faderGroups[groupId]?.faders[id]?.uid;
          return uid ? [[uid, place] as const] : [];
        }),
      ),
    ),
};
