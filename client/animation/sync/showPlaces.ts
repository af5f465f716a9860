import type { MessageFields } from "../../../common/messages.ts";
import { watchFrame } from "../../core/frame.ts";
import { send } from "../../core/room.ts";
import { serverClock } from "../../core/serverClock.ts";
import { project } from "../../state/project.ts";
import { transport } from "../../state/transport.ts";
import { areAnimationsFrozen } from "../animationClock.ts";
import { waitsForHand } from "../course.ts";
import { type AnimEntry, velmoraAnimRegistry } from "../registry.ts";
import { placeOf } from "../run.ts";
import { toggleOf } from "../toggles/toggles.ts";
import { paceBetween } from "./placeRules.ts";

export type Positions = MessageFields<"anim_pos_sync">["positions"];

/** Where each run was a frame ago: how fast it goes is seen by looking twice. */
interface Look {
  readonly at: number;
  readonly phases: ReadonlyMap<AnimEntry, number | undefined>;
}

/** In a longer frame a run may have gone round who knows how often. A page with no others is none to follow. */
const LONGEST_FRAME_MS = 250;

let isAsked = false;
let firstLook: Look | null = null;

/** Shows the room where the animations of this page are, as of the frame after next. */
export function showPlaces(): void {
  isAsked = true;
}

watchFrame("animations", ({ now }) => {
  if (!isAsked) return;
  // What an author holds still goes on elsewhere.
  const shown = areAnimationsFrozen() ? [] : Object.values(velmoraAnimRegistry).filter(isShown);
  const hasSeenAll = firstLook && shown.every((entry) => firstLook!.phases.has(entry));
  if (!firstLook || !hasSeenAll || now - firstLook.at > LONGEST_FRAME_MS) {
    firstLook = { at: now, phases: new Map(shown.map((entry) => [entry, placeOf(entry.cfg._anim)?.phase])) };
    return;
  }
  const { at, phases } = firstLook;
  isAsked = false;
  firstLook = null;
  const positions: Positions = {};
  for (const { uid, cfg, started } of Object.values(velmoraAnimRegistry)) {
    const armed = cfg._armState === "armed";
    const isBack = cfg._stopped && cfg._anim === null;
    if (cfg.sync && waitsForHand(cfg) && (isBack || (started && armed)))
      positions[uid] = { armed, isOver: isBack || undefined };
  }
  for (const entry of shown) {
    const place = placeOf(entry.cfg._anim);
    const pace = place ? paceBetween(phases.get(entry), place.phase, (now - at) / 1000) : undefined;
    const { direction: dir, ...placed } = place ?? {};
    positions[entry.uid] = { ...describe(entry), ...placed, pace, dir };
  }
  send("anim_pos_sync", {
    positions,
    project: project.currentProject ?? null,
    elapsedTime: transport.elapsedTime,
    at: serverClock.serverNow(now),
  });
});

function isShown({ cfg, _observerPaused }: AnimEntry): boolean {
  if (cfg._stopped) return cfg._anim !== null;
  return cfg.sync && cfg._armState === "running" && cfg._currentT !== undefined && !_observerPaused;
}

function describe({ uid, cfg }: AnimEntry): Positions[string] {
  const { _currentT: t, speedMultiplier: speed, oscToggle, _oscEnabled: oscEnabled = false } = cfg;
  // By this, the others know what follows it.
  const event = cfg.astArgs.some(({ type }) => type === "next") ? cfg._event : undefined;
  const position = { t, timestamp: Date.now(), speed, event, isOver: cfg._stopped || undefined };
  return oscToggle ? { ...position, oscEnabled, oscColor: toggleOf(uid).oscColor } : position;
}
