import type { Message } from "../../../../common/messages.ts";
import type { AnimCfg } from "../../../animation/animCfg.ts";
import { takeOsc } from "../../../animation/toggles/toggles.ts";
import { makeListeners } from "../../../core/listeners.ts";
import { onConnect, send } from "../../../core/room.ts";
import { callOff, runAfter, type Timer } from "../../../core/runAfter.ts";
import type { Scope } from "../../../core/scope.ts";
import { ownColor } from "../../../state/identity.ts";
import { presets } from "../../../state/presetScope.ts";
import { project } from "../../../state/project.ts";
import { onProject } from "../../../state/projectLife.ts";

/** Milliseconds between two words on one fader. The last one of a movement is always said. */
const LEAST_MS = 50;
/** So long after a connection the room has told where everything stands. */
const GREETING_MS = 500;

/** Position 0..1 on the path where each fader was seen last, those of pages that are put away among them. */
const places = new Map<string, number>();
/** What this page could not say: its performer has moved them while the line was cut. */
const unsaid = new Map<string, () => void>();
const words = makeListeners<[uid: string, t: number, by: object | null]>("[o2p] A fader does not follow:");

/** Keeps a fader where the room has it, and tells the room where this page has put it. */
export function shareFader(element: Element, cfg: AnimCfg, scope: Scope, follow: (t: number) => void) {
  const { uid, oscToggle } = cfg;
  let lastSaid = Number.NEGATIVE_INFINITY;
  let timer: Timer | undefined;
  const say = (more: { readonly oscColor?: string } = {}) => {
    timer = undefined;
    const t = places.get(uid);
    if (t === undefined || presets.presetScope === "composition") return;
    lastSaid = performance.now();
    const osc = oscToggle ? { oscEnabled: cfg._oscEnabled ?? false, ...more } : {};
    if (send("pos_sync", { kind: "o2p", uid, t, ...osc })) unsaid.delete(uid);
    else unsaid.set(uid, say);
  };
  scope.add(
    words.add((moved, t, by) => {
      // Another copy of it may have been moved.
      if (moved !== uid || by === element) return;
      callOff(timer);
      timer = undefined;
      follow(t);
    }),
  );
  scope.add(() => {
    if (!timer) return;
    callOff(timer);
    say();
  });
  if (oscToggle)
    element.addEventListener(
      "velmora-osc-toggle",
      (event) => {
        if ((event as CustomEvent<{ uid?: string } | null>).detail?.uid === uid)
          say({ oscColor: ownColor() });
      },
      { signal: scope.signal },
    );
  return {
    lastPlace: () => places.get(uid),
    /** `isForAll` is false for what every page does by itself. */
    tell(t: number, isForAll: boolean) {
      places.set(uid, t);
      words.tell(uid, t, element);
      if (!isForAll) return;
      const wait = lastSaid + LEAST_MS - performance.now();
      if (wait <= 0 && !timer) say();
      else timer ??= runAfter(wait, say);
    },
  };
}

addEventListener("velmora:pos-sync", (event) => {
  const { kind, uid, t, oscEnabled, oscColor } = (event as CustomEvent<Message<"pos_sync">>).detail;
  if (kind !== "o2p" || presets.presetScope === "composition") return;
  const own = unsaid.get(uid);
  if (own) {
    own();
    return;
  }
  if (typeof t === "number" && Number.isFinite(t)) {
    const place = Math.min(1, Math.max(0, t));
    places.set(uid, place);
    words.tell(uid, place, null);
  }
  if (typeof oscEnabled === "boolean") takeOsc(uid, oscEnabled, oscColor, false);
});
onConnect(() => {
  runAfter(GREETING_MS, () => {
    for (const say of unsaid.values()) say();
  });
});

let lastProject: string | undefined;
onProject("opening", () => {
  const isOther = lastProject !== undefined && lastProject !== project.currentProject;
  lastProject = project.currentProject;
  if (!isOther) return;
  places.clear();
  unsaid.clear();
});
