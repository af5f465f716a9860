/*
 * Shows a small fader beside an audio object and lets a pointer drag its gain. One can be open at
 * a time: `open` keeps the object's id and a scope, and disposing of that scope takes the panel
 * away. During a drag each move updates the fader, the strip on the object and the live object,
 * while the stored object is changed once, on release. The same object's toggle, a press elsewhere
 * or Escape closes it.
 */
import { makeScope, type Scope } from "../../core/scope.ts";
import { type PointerPlace, watchHold } from "../../ui/drag.ts";
import { element } from "../../ui/element.ts";
import { registerEscapeLayer } from "../../ui/escape.ts";
import type { TriggerConfig } from "../triggers/triggerConfig.ts";
import { type AudioObject, audioObjects } from "./audioObjects.ts";
import { type LiveObject, liveObject } from "./drawObjects.ts";
import { drawGain, gainAt, positionOfGain } from "./gainStrip.ts";
import { fileNameIn, gainOf, mostGainOf } from "./objectShape.ts";
import { setGainOf } from "./setGainOf.ts";

/** Px. */
const GAP = 12;
const MARGIN = 4;
const LONGEST_NAME = 12;

let open: { readonly id: string; readonly scope: Scope } | null = null;

/**
 * Does nothing when none is open.
 */
export function closeGainPanel(): void {
  open?.scope.dispose();
  open = null;
}

/** Opens a fader beside an object; the same object's own closes. */
export function toggleGainPanel({ object, body }: LiveObject): void {
  const { id } = object;
  // Asked before closing, which forgets the id.
  const isOwn = open?.id === id;
  closeGainPanel();
  if (isOwn) return;
  const scope = makeScope();
  open = { id, scope };
  const most = mostGainOf(object);
  const value = element("output", {});
  const track = element("div", { class: "gain-track" });
  const panel = element(
    "div",
    { id: "audio-gain-panel" },
    element("span", {}, captionOf(object)),
    track,
    value,
  );
  const show = (gain: number) => {
    // The fader works in shares of the most. With a most of 2, a gain of 0.5 is a share of 0.25
    // and stands at the middle, since the position is its square root.
    track.style.setProperty("--position", String(positionOfGain(gain / most)));
    value.value = gain.toFixed(2);
  };
  show(gainOf(object));
  watchHold(track, scope, (press) => {
    const letGo = audioObjects.hold([id]);
    const take = (pointer: PointerPlace): number => {
      // Measured at each move, from the bottom up. On a track of 100 px, a pointer 50 px above the
      // bottom gives a quarter of the most; beyond either end the gain stays at 0 or at the most.
      const { bottom, height } = track.getBoundingClientRect();
      const gain = most * gainAt((bottom - pointer.clientY) / height);
      show(gain);
      const shown = liveObject(id);
      // An object that is no longer drawn has nothing to update, but the gain is still returned
      // for the release to store.
      if (!shown) return gain;
      drawGain(shown.holder, gain / most);
      setGainOf(shown.uid, gain);
      // Another finger may play it meanwhile.
      shown.object = { ...shown.object, trigger: withGain(shown.object.trigger, gain) };
      return gain;
    };
    let gain = take(press);
    return {
      move(pointer) {
        gain = take(pointer);
      },
      end() {
        letGo();
        // Fetched anew, since the object may have been changed or removed during the drag. The
        // gain goes onto its present trigger, so other changes are kept.
        const now = audioObjects.get(id);
        if (now) audioObjects.batch(() => audioObjects.change(id, { trigger: withGain(now.trigger, gain) }));
      },
    };
  });
  // Has to be in the document before it is placed, because it has no size to measure until then.
  document.body.append(panel);
  scope.add(() => panel.remove());
  place(panel, body.getBoundingClientRect());
  closeFromOutside(panel, scope);
}

function captionOf({ trigger: { label, source } }: AudioObject): string {
  // A name of 20 characters is cut to 11 and an ellipsis, 12 in all.
  const name = label || (source?.path ? fileNameIn(source.path) : "Gain");
  return name.length > LONGEST_NAME ? `${name.slice(0, LONGEST_NAME - 1)}…` : name;
}

function place(panel: HTMLElement, object: DOMRect): void {
  const { width, height } = panel.getBoundingClientRect();
  // The margin is applied last, so in a window too small for the panel its left and top edges stay
  // in view. An object at 30 px with a panel 50 px wide would give -32, which becomes 4.
  const within = (at: number, most: number) => Math.max(MARGIN, Math.min(at, most - MARGIN));
  panel.style.left = `${within(object.left - width - GAP, innerWidth - width)}px`;
  panel.style.top = `${within(object.top + object.height / 2 - height / 2, innerHeight - height)}px`;
}

/** A press beside it closes it and does nothing else, but on an object, which sounds. */
function closeFromOutside(panel: HTMLElement, scope: Scope): void {
  const listen = () =>
    document.addEventListener(
      "pointerdown",
      (press) => {
        const { target } = press;
        if (!(target instanceof Element) || panel.contains(target)) return;
        const object = target.closest<SVGElement>("[data-audio-object-id]");
        // A press on the object that owns the panel leaves it open.
        if (object?.dataset["audioObjectId"] === open?.id) return;
        closeGainPanel();
        // Stopped while still on its way down, so the gain zone does not hear it and the closing
        // tap opens no other fader.
        if (!object) press.stopPropagation();
      },
      { capture: true, signal: scope.signal },
    );
  // The press that has opened it is still on its way.
  setTimeout(listen);
}

/** A synth has its level in its own settings, and in a cue that was written by hand. */
function withGain(trigger: TriggerConfig, gain: number): TriggerConfig {
  const playback = { ...trigger.playback, gain };
  if (trigger.type !== "synth") return { ...trigger, playback };
  // Puts the gain in place of the first plain number after amp: "amp: 0.2" becomes "amp:0.3500"
  // for 0.35. Without a handwritten cue nothing is replaced, and the key is not added.
  const dslOverride = trigger.dslOverride?.replace(/\bamp\s*:\s*[\d.]+/, `amp:${gain.toFixed(4)}`);
  const synth = { ...trigger.synth, amp: gain };
  return { ...trigger, playback, synth, ...(dslOverride && { dslOverride }) };
}

registerEscapeLayer({
  id: "audio-gain",
  tier: "popup",
  // Asked through a function, because `open` changes after this registration.
  isActive: () => open !== null,
  dismiss: closeGainPanel,
});
