import type { Message } from "../../../common/messages.ts";
import { sendOSC } from "../../control/oscOutput.ts";
import { makeListeners } from "../../core/listeners.ts";
import { onMessage, send } from "../../core/room.ts";
import { fireCue } from "../../engine/fireCue.ts";
import { onProject } from "../../state/followedProject.ts";
import { colorChanged, identity, ownColor } from "../../state/identity.ts";
import { project } from "../../state/project.ts";
import { byHand } from "../../transport/jumps/eventIdentity.ts";
import { shareStanding } from "../../transport/room/standing.ts";
import { type AnimEntry, onRegistered, velmoraAnimRegistry } from "../registry.ts";
import { forgetSavedToggles, readToggle, saveToggle } from "./savedToggles.ts";
import { afterDoubleClick, readOnToggle, type Toggle, UNTOUCHED } from "./toggleRules.ts";

/** What performers switch on an animation by a double-click, for every page: its OSC, or the next of its states. */
const toggles = new Map<string, Toggle>();
onProject("another", () => toggles.clear());
const changes = makeListeners<[uid: string, toggle: Toggle]>("[hitLabel] A toggle is not shown:");

/** Called with each change, whoever has made it: labels take its colour. */
export const onToggled = changes.add;

export function toggleOf(uid: string): Toggle {
  return toggles.get(uid) ?? UNTOUCHED;
}

/** For the double-click on an animation's label. */
export function toggleByHand(uid: string): void {
  const entry = velmoraAnimRegistry[uid];
  if (!entry) return;
  const { cfg, el } = entry;
  const before = toggleOf(uid);
  const next = afterDoubleClick(before, cfg, ownColor());
  if (!next) {
    console.log("[hitLabel] DOUBLE-CLICK ignored (no toggle enabled)", uid);
    return;
  }
  keep(uid, next);
  const { kind, toggleStates, onToggle } = cfg;
  const { stateIndex, color, oscMode } = next;
  if (!toggleStates) {
    tellElement(el, "velmora-osc-toggle", { kind, uid, oscEnabled: oscMode });
    return;
  }
  const stateName = toggleStates[stateIndex] ?? "";
  console.log(`[hitLabel] DOUBLE-CLICK → toggle state: ${stateName} (${stateIndex}/${toggleStates.length})`);
  const [prevStateIndex, prevStateName] = [before.stateIndex, toggleStates[before.stateIndex]];
  const change = { stateIndex, stateName, prevStateIndex, prevStateName, color, onToggle };
  tellElement(el, "velmora-toggle-state", { kind, uid, ...change });
}

/** What another page has switched. `isSaved` is false for what its leader only repeats. */
export function takeOsc(uid: string, oscMode: boolean, color?: string | null, isSaved = true): void {
  const cfg = velmoraAnimRegistry[uid]?.cfg;
  if (!cfg?.oscToggle) return;
  const before = toggleOf(uid);
  const oscColor = color ?? before.oscColor;
  cfg._oscEnabled = oscMode;
  if (isSaved) cfg.tunedAt = performance.now();
  if (before.oscMode === oscMode && before.oscColor === oscColor) return;
  const next = { ...before, oscMode, oscColor, isOwn: false };
  if (isSaved) keep(uid, next);
  else show(uid, next);
}

type SwitchedState = Pick<Message<"toggle_state_sync">, "uid" | "stateIndex" | "color">;

function takeState({ uid, stateIndex, color = null }: SwitchedState): void {
  const states = velmoraAnimRegistry[uid]?.cfg.toggleStates;
  if (!states) return;
  keep(uid, { ...toggleOf(uid), stateIndex, color, isOwn: false });
  console.log(`[hitLabel] Toggle state synced from remote: ${uid} ${states[stateIndex]} ${stateIndex}`);
}

/** What the room shows counts more than what the browser of a latecomer remembers. */
shareStanding("toggle", {
  tell: () =>
    Object.values(velmoraAnimRegistry).flatMap(({ uid, cfg }) => {
      const { stateIndex, color } = toggleOf(uid);
      return cfg.toggleStates ? { uid, element: null, since: 0, selectedIndex: stateIndex, color } : [];
    }),
  join({ uid = "", selectedIndex, color }) {
    const stateIndex = selectedIndex ?? 0;
    if (toggleOf(uid).stateIndex !== stateIndex) takeState({ uid, stateIndex, color });
  },
});

/** Puts all toggles back as the score draws them, and forgets what this browser has saved of them. */
export function forgetToggles(): void {
  forgetSavedToggles();
  for (const uid of [...toggles.keys()]) {
    delete velmoraAnimRegistry[uid]?.cfg._oscEnabled;
    show(uid, UNTOUCHED);
  }
}

function keep(uid: string, toggle: Toggle): void {
  saveToggle(uid, toggle);
  show(uid, toggle);
}

function show(uid: string, toggle: Toggle): void {
  toggles.set(uid, toggle);
  changes.tell(uid, toggle);
}

/** Scripts hear of a toggle by these events, and switch with them as well. */
function tellElement(el: Element, event: string, detail: object): void {
  el.dispatchEvent(new CustomEvent(event, { detail, bubbles: true }));
}

interface ToggleEvent {
  readonly uid?: string;
  readonly kind?: string;
  readonly oscEnabled?: boolean;
  readonly stateIndex?: number;
  readonly stateName?: string;
  readonly color?: string | null;
  readonly onToggle?: string | null;
}

function listen({ el, cfg, uid, scope }: AnimEntry): void {
  const answer = (event: string, take: (detail: ToggleEvent) => void) =>
    el.addEventListener(
      event,
      (happened) => {
        const { detail } = happened as CustomEvent<ToggleEvent | null>;
        // Events of elements within bubble up to here.
        if (detail?.uid === uid && (!detail.kind || detail.kind === cfg.kind)) take(detail);
      },
      { signal: scope.signal },
    );
  if (cfg.oscToggle)
    answer("velmora-osc-toggle", ({ oscEnabled = false }) => {
      cfg._oscEnabled = oscEnabled;
      cfg.tunedAt = performance.now();
      send("osc_toggle_sync", { uid, oscEnabled, clientColor: ownColor() });
    });
  if (cfg.toggleStates)
    answer("velmora-toggle-state", ({ stateIndex = 0, stateName = "", color = null, onToggle }) => {
      send("toggle_state_sync", { uid, stateIndex, stateName, color });
      if (onToggle) obey(onToggle, { uid, stateIndex, stateName, color, clientIndex: clientIndex() });
    });
}

/** Does what `onToggle:` asks for, on the page whose performer has switched. */
function obey(onToggle: string, change: Parameters<typeof readOnToggle>[1]): void {
  const order = readOnToggle(onToggle, change);
  if (order.type === "cue") {
    console.log("[toggleStates] Executing onToggle:", order.text);
    try {
      byHand(() => fireCue(order.text, { force: true }));
    } catch (error) {
      console.error("[toggleStates] onToggle error:", error);
    }
    return;
  }
  const { uid, stateIndex: state, clientIndex: client } = change;
  const claim = {
    type: "toggle_claim",
    addr: order.addr,
    uid,
    state,
    client,
    timestamp: Date.now(),
  } as const;
  // No other page has this event.
  sendOSC({ ...claim, own: true });
  console.log("[toggleStates] Sent toggle_claim:", order.addr, uid, state, client);
}

function clientIndex(): number {
  const { playbackClientNames } = project.velmoraPrefs;
  const names: readonly unknown[] = Array.isArray(playbackClientNames)
    ? playbackClientNames
    : identity.savedClientNames;
  return names.indexOf(identity.localClientName) + 1;
}

/** What was switched by this client and still goes out takes the client's new colour. */
function recolor(color: string): void {
  for (const [uid, toggle] of toggles)
    if (toggle.oscMode && toggle.isOwn) keep(uid, { ...toggle, oscColor: color });
}

onRegistered((entry) => {
  const { uid, cfg } = entry;
  if (!cfg.oscToggle && !cfg.toggleStates) return;
  listen(entry);
  const known = toggles.get(uid) ?? readToggle(uid);
  if (!known) return;
  // A double-click on what has states never touches its OSC.
  if (!cfg.toggleStates) cfg._oscEnabled = known.oscMode;
  show(uid, known);
});
onMessage("osc_toggle_sync", ({ uid, oscEnabled, clientColor }) => takeOsc(uid, oscEnabled, clientColor));
onMessage("toggle_state_sync", takeState);
colorChanged.on(({ color }) => color && recolor(color));
