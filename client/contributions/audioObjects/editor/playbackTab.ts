/*
 * Builds the form part for how a sound plays and reads it back as plain values. Each control
 * starts from the stored playback, or from a default where nothing is stored, and holds its own
 * state from then on; the trigger itself is not changed here. A reading asks the controls at that
 * moment. The randomisation controls come from variationFields, and their values are merged with
 * the others for a file or a pool, or read nearly alone for an impulse.
 */
import { busNames } from "../../../sound/graph/buses.ts";
import { element } from "../../../ui/element.ts";
import {
  checkField,
  choiceField,
  numberField,
  section,
  showWhile,
  sliderField,
  textField,
} from "../../editors/fields.ts";
import type { Impulse, Playback, TriggerConfig } from "../../triggers/triggerConfig.ts";
import { type FormPart, free } from "./formPart.ts";
import { variationFields } from "./variationFields.ts";

/**
 * The three names left out have no control here, so a reading lacks them and cannot stand in for a
 * whole stored playback.
 */
type PlaybackFields = Omit<Playback, "filter" | "delay" | "reverb">;
type VariedFields = Omit<Impulse, "rate" | "jitter" | "lifespanMode" | "lifespan">;

export interface PlaybackTab extends FormPart<PlaybackFields> {
  /** What an impulse keeps as its own, too. */
  readVariation(): VariedFields;
  /**
   * Kept apart from the reading, because it lies on the trigger and not in its playback.
   */
  playheadTrigger(): boolean;
}

/** How a file, a pool or an impulse plays. */
export function makePlaybackTab(trigger: TriggerConfig | null): PlaybackTab {
  const playback = trigger?.playback ?? {};
  const seconds = { min: 0, max: 5, step: 0.1, unit: "s" };
  const gain = sliderField("Gain", { id: "aud-gain", min: 0, max: 2, step: 0.05 }, playback.gain ?? 1);
  // Only a stored false switches it off; a playback that says nothing has the strip.
  const gainFader = checkField("Gain fader strip", playback.gainFader !== false, "aud-gain-fader");
  const pan = sliderField("Pan", { id: "aud-pan", min: -1, max: 1, step: 0.1 }, playback.pan ?? 0);
  const speed = { id: "aud-pitch", min: 0.5, max: 2, step: 0.05, unit: "x" };
  const pitch = sliderField("Pitch", speed, playback.pitch ?? 1);
  const fadeIn = sliderField("Fade In", { id: "aud-fadein", ...seconds }, playback.fadeIn ?? 0);
  const fadeOut = sliderField("Fade Out", { id: "aud-fadeout", ...seconds }, playback.fadeOut ?? 0);
  const bus = busField(playback.outputBus ?? "");
  const orders = { shuffle: "shuffle", sequential: "sequential", random: "random" };
  // An empty order falls back to shuffle too, whereas the numbers use ?? so that a stored 0 stays
  // 0.
  const order = choiceField("Order", orders, playback.order || "shuffle");
  const toggle = checkField("Toggle (click again to stop)", playback.toggle ?? true, "aud-toggle");
  const loop = numberField("Loop:", { min: 0, step: 1 }, playback.loop ?? 1, 0);
  loop.control.id = "aud-loop";
  loop.row.append(element("span", { class: "vlm-dialog-hint" }, "(0 = infinite)"));
  const playhead = checkField(
    "▶ Trigger on Playhead Enter",
    trigger?.playheadTrigger ?? true,
    "aud-playhead",
  );
  const isPinned = checkField("Pin:", Boolean(playback.pin), "aud-pin-enabled");
  // A stored pin of 4 ticks the box and shows 4. With null or 0 the box is clear, and the hidden
  // field waits with 10.
  const pin = numberField("sec (fixed duration)", { min: 0.1, step: 0.1 }, playback.pin || 10, 10);
  pin.control.id = "aud-pin";
  showWhile(isPinned.read, isPinned.control, pin.row);
  const variation = variationFields(trigger);

  return {
    parts: [
      gain,
      free(gainFader),
      pan,
      pitch,
      fadeIn,
      fadeOut,
      free(bus),
      order,
      toggle,
      loop,
      free(playhead),
      free(isPinned),
      free(pin),
    ]
      .map(({ row }) => row)
      .concat(section("grouped", "🎲 Randomisation & Polyphony", ...variation.parts)),
    // The box decides about the pin, not the field: a number left in the hidden row is read as
    // null. An empty bus becomes null as well, and loops are made whole, so 2.6 is read as 3.
    read: () => ({
      gain: gain.read(),
      pan: pan.read(),
      pitch: pitch.read(),
      fadeIn: fadeIn.read(),
      fadeOut: fadeOut.read(),
      order: order.read(),
      toggle: toggle.read(),
      loop: Math.round(loop.read()),
      ...variation.read(),
      outputBus: bus.read() || null,
      gainFader: gainFader.read(),
      pin: isPinned.read() ? pin.read() : null,
    }),
    // Syncing the selection is a matter of playback only, so it is taken out; the rest comes from
    // the same controls as the full reading.
    readVariation() {
      const { syncSelection: _, ...varied } = variation.read();
      return { ...varied, outputBus: bus.read() || null };
    },
    playheadTrigger: playhead.read,
  };
}

/**
 * The list only suggests names, and another one can still be typed. Its id has to match the
 * field's list attribute, or no suggestions appear.
 */
function busField(name: string) {
  const field = textField("Bus", name, "dry (default)");
  const names = busNames().map((value) => element("option", { value }));
  field.control.setAttribute("list", "aud-bus-list");
  field.row.append(element("datalist", { id: "aud-bus-list" }, ...names));
  return field;
}
