import { createHitLabel } from "../../../animation/labels/hitLabels.ts";
import { onRegistered, velmoraAnimRegistry } from "../../../animation/registry.ts";
import type { CueValue, ParamsOf } from "../../../parser/ast.ts";
import { lastOfEach } from "../../../parser/cueParameter.ts";
import { findElementByUid } from "../../../score/findElementByUid.ts";
import { onProject } from "../../../state/projectLife.ts";
import { groupOf } from "./faderGroups.ts";

/**
 * `o2p(path:line, group:mix, target:vol, targetT:0.5)` is a button: a tap on it sends a fader of the group to a place,
 * or with `toggle:[0, 0.8]` to one and the other.
 */
interface TargetButton {
  readonly group: string;
  readonly target: string;
  readonly places: readonly [off: number, on: number] | null;
  readonly place: number | null;
}

/** Faders that stand at the second place of a toggle. All buttons that aim at one share this. */
const switchedOn = new Set<string>();

function readButton({ group, target, toggle, ...args }: ParamsOf<"cueO2P">): TargetButton | null {
  if (!group || !target) return null;
  const place = Number(args["targetT"] ?? args["targett"] ?? Number.NaN);
  return {
    group: String(group),
    target: String(target),
    places: readPlaces(toggle),
    place: Number.isFinite(place) ? place : null,
  };
}

function readPlaces(toggle: CueValue | undefined): TargetButton["places"] {
  const written = Array.isArray(toggle)
    ? toggle
    : String(toggle ?? "")
        .replace(/[[\]]/g, "")
        .split(",");
  const [off = Number.NaN, on = Number.NaN] = written.map((place) =>
    place === "" ? Number.NaN : Number(place),
  );
  return Number.isFinite(off) && Number.isFinite(on) ? [off, on] : null;
}

function press({ group: groupId, target: named, places, place }: TargetButton): void {
  const group = groupOf(groupId);
  if (!group) {
    console.warn(`[o2p] Target button: group "${groupId}" not found`);
    return;
  }
  const target = group.faders[named] ? named : (findElementByUid(named)?.id ?? "");
  if (!group.faders[target]) {
    console.warn(`[o2p] Target button: fader "${named}" not found in group "${groupId}"`);
    return;
  }
  if (!places) {
    if (place !== null) group.setPosition(target, place);
    return;
  }
  const key = `${groupId}:${target}`;
  if (!switchedOn.delete(key)) switchedOn.add(key);
  group.setPosition(target, places[switchedOn.has(key) ? 1 : 0]);
}

onRegistered(({ el, uid, cfg }) => {
  const isButton = cfg.kind === "o2p" && cfg.label && readButton(lastOfEach(cfg.astArgs));
  // There is something to touch, also where nothing is armed.
  if (isButton && cfg.label && el instanceof SVGElement) createHitLabel(el, cfg.kind, uid, cfg.label);
});
document.addEventListener(
  "velmora-hit",
  (event) => {
    const { uid = "" } = { ...(event as CustomEvent<{ uid?: string } | null>).detail };
    const cfg = velmoraAnimRegistry[uid]?.cfg;
    const button = cfg?.kind === "o2p" ? readButton(lastOfEach(cfg.astArgs)) : null;
    if (button) press(button);
  },
  { capture: true },
);
onProject("opening", () => switchedOn.clear());
