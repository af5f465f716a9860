/*
 * Collects faders with the same `group:` name into one group that presets, the launcher and target
 * buttons can address. A fader joins when it is announced through onFader, and the first to name a
 * group opens it. Positions then go through one path, which keeps each fader on its own part of
 * the line. When the last fader's scope ends, the group leaves both registries and its own scope
 * is disposed, which ends the launcher too.
 */
import type { DoneBy } from "../../../core/happening.ts";
import { runWithin } from "../../../core/runAfter.ts";
import { makeScope, type Scope } from "../../../core/scope.ts";
import { lastInHand } from "../../../presets/hands.ts";
import { createO2PLauncher } from "../../../presets/launcher/o2pLauncher.ts";
import {
  type FaderGroup,
  type FaderPlace,
  faderGroups,
  type PathFaderEntry,
} from "../../../presets/pathFaders.ts";
import { scopeOf } from "../../../state/cueScope.ts";
import { type Fader, nearestOwn, onFader } from "./fader.ts";

/** Faders that `group:` puts together: presets keep and recall them as one. */
interface OpenGroup extends FaderGroup {
  /** Ends with its last fader. */
  readonly scope: Scope;
  readonly faders: Record<string, GroupedFader>;
  /** Moves one of them, as a hand does, unless a hand has it. */
  setPosition(faderId: string, t: number, p?: number): void;
}

interface GroupedFader extends PathFaderEntry {
  readonly fader: Fader;
}

const JOINING_MS = 300;

const groups = new Map<string, OpenGroup>();
const withLauncher = new WeakSet<OpenGroup>();

export function groupOf(id: string): OpenGroup | undefined {
  return groups.get(id);
}

function openGroup(groupId: string): OpenGroup {
  const faders: OpenGroup["faders"] = {};
  const put = (id: string, place: FaderPlace, by: DoneBy) => {
    // An unknown id is passed over, so a preset may name faders that have since gone.
    const fader = faders[id]?.fader;
    if (fader) move(fader, place, by);
  };
  return {
    groupId,
    faders,
    scope: makeScope(),
    captureState: () =>
      Object.fromEntries(Object.entries(faders).map(([id, { fader }]) => [id, placeOf(fader)])),
    setPosition(id, t, p) {
      const uid = faders[id]?.uid ?? "";
      // Infinity stands for a fader that is in a hand now, so a button cannot pull it away.
      // Presets do not ask this.
      if (lastInHand({ kind: "o2p", uid }) < Number.POSITIVE_INFINITY)
        put(id, p === undefined ? { t } : { t, p }, "here");
    },
    applyPositions(places) {
      for (const [id, place] of Object.entries(places)) put(id, place, "everybody");
    },
  };
}

function placeOf({ traveller, turned }: Fader): FaderPlace {
  return turned === undefined ? { t: traveller.t } : { t: traveller.t, p: turned };
}

/** Puts the group's launcher over the line of its first fader. When that line goes, others may be left. */
function giveLauncher(group: OpenGroup): void {
  const { groupId, scope, faders } = group;
  // The others join meanwhile.
  runWithin(scope, JOINING_MS, () => {
    const [first] = Object.values(faders);
    if (!first) return;
    const launcher = scope.child();
    createO2PLauncher(groupId, launcher);
    const leave = scopeOf(first.pathEl).add(() => {
      launcher.dispose();
      giveLauncher(group);
    });
    // A launcher that ends with its group takes its callback off the line again, so the line's
    // later end does not start another one.
    launcher.add(leave);
  });
}

/** Moves a fader within its own part of the path. */
function move(fader: Fader, { t, p }: FaderPlace, by: DoneBy): void {
  fader.moveTo(nearestOwn(fader, t), { by });
  // A place without p leaves the turn as it is, and a fader that cannot turn ignores p.
  if (p !== undefined && fader.turned !== undefined) fader.turnTo(p, by);
}

onFader((fader) => {
  const { uid, element, args, label, traveller, scope } = fader;
  const groupId = String(args["group"] ?? "").trim();
  if (!groupId) return;
  const group = groups.get(groupId) ?? openGroup(groupId);
  groups.set(groupId, group);
  faderGroups[groupId] = group;
  const id = element.id || uid;
  group.faders[id] = {
    uid,
    pathEl: traveller.path,
    fader,
    get curT() {
      return traveller.t;
    },
    reach() {
      const ring = label.area.querySelector(".velmora-rotation-ring-hit");
      return (ring ?? label.hit).getBoundingClientRect().height / 2;
    },
  };
  if (!["false", "0"].includes(String(args["launcher"])) && !withLauncher.has(group)) {
    // Marked before the delay begins, so faders that join meanwhile do not start a second
    // launcher. One with `launcher:false` only declines to start it; another in the group still
    // can.
    withLauncher.add(group);
    giveLauncher(group);
  }
  scope.add(() => {
    // A newer fader may have joined under the same id, and the end of the old one must not remove
    // it.
    if (group.faders[id]?.fader !== fader) return;
    delete group.faders[id];
    if (Object.keys(group.faders).length > 0) return;
    groups.delete(groupId);
    delete faderGroups[groupId];
    group.scope.dispose();
  });
});
