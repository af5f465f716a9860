/*
 * Builds the form for a note's sound and keeps a cue text in step with it. The controls are filled
 * from the given trigger or from defaults, `fields` reads them back into a new trigger, and
 * `generate` turns that into the cue. Touching one of the listed controls makes the cue anew,
 * while a text written by hand is handed out beside the fields as an override. The caller places
 * `parts`, and calls `refresh` when the form comes into view.
 */
import { element } from "../../ui/element.ts";
import type { TriggerConfig } from "../triggers/triggerConfig.ts";
import { triggerConfigToDSL } from "../triggers/triggerConfigToDSL.ts";
import { makeCueTextBox } from "./cueTextBox.ts";
import {
  checkField,
  choiceField,
  numberField,
  section,
  showWhile,
  sliderField,
  textField,
} from "./fields.ts";
import { sourceField } from "./sourceField.ts";

const HINT = "Edit to add params like pin:30 -- changes override auto-generation";

export interface TriggerForm {
  readonly parts: readonly HTMLElement[];
  /** Built anew from the form: what it does not show is gone. */
  read(): TriggerConfig;
  refresh(): void;
}

/** Every field of a note's sound, with the cue that they make. */
export function makeTriggerForm(initial: TriggerConfig | null, id: string): TriggerForm {
  // Without a trigger each field starts from its default, so a note that had no sound gets a
  // complete form.
  const { playback = {}, impulse = {}, source } = initial ?? {};
  const visualMode = choiceField(
    "Visual Mode:",
    { text: "Text (show annotation text)", audio: "Audio-only (show file name)" },
    initial?.visualMode ?? "text",
  );
  const label = textField("GUI Label (optional):", initial?.label ?? "", "Custom label for audio trigger");
  // The list has no entry for a synth, so a form opened on one starts as "audio".
  const type = choiceField(
    "Trigger Type:",
    {
      audio: "Audio (single file)",
      audioPool: "Audio Pool (folder, random/shuffle)",
      audioImpulse: "Audio Impulse (rapid fire)",
    },
    initial && initial.type !== "synth" ? initial.type : "audio",
  );
  // A path that comes by the buttons is set from code and fires no input event, so the cue is
  // refreshed from here. The callback runs at a later press, when `cueText` exists.
  const path = sourceField(source?.path ?? "", () => cueText.refresh());

  const gain = sliderField("Gain", { id: "trig-gain", min: 0, max: 2, step: 0.05 }, playback.gain ?? 1);
  const pan = sliderField("Pan", { id: "trig-pan", min: -1, max: 1, step: 0.1 }, playback.pan ?? 0);
  const pitch = sliderField(
    "Pitch",
    { id: "trig-pitch", min: 0.5, max: 2, step: 0.05, unit: "x" },
    playback.pitch ?? 1,
  );
  const seconds = { min: 0, max: 5, step: 0.1, unit: "s" };
  const fadeIn = sliderField("Fade In", { id: "trig-fadein", ...seconds }, playback.fadeIn ?? 0);
  const fadeOut = sliderField("Fade Out", { id: "trig-fadeout", ...seconds }, playback.fadeOut ?? 0);
  const order = choiceField(
    "Order",
    { shuffle: "shuffle", sequential: "sequential", random: "random" },
    playback.order ?? "shuffle",
  );
  const toggle = checkField("Toggle (click again to stop)", playback.toggle ?? false, "trig-toggle");

  const share = { min: 0, max: 1, step: 0.05 };
  const rate = sliderField(
    "Rate",
    { id: "imp-rate", min: 1, max: 60, step: 1, unit: "/min" },
    impulse.rate ?? 30,
  );
  const jitter = sliderField("Jitter", { id: "imp-jitter", ...share }, impulse.jitter ?? 0);
  const poly = sliderField("Polyphony", { id: "imp-poly", min: 1, max: 16, step: 1 }, impulse.poly ?? 6);
  const panRandom = sliderField("Pan Rand", { id: "imp-panrand", ...share }, impulse.panRandom ?? 0);
  const pitchRandom = sliderField("Pitch Rand", { id: "imp-pitchrand", ...share }, impulse.pitchRandom ?? 0);
  const lifespanMode = choiceField(
    "Lifespan Mode:",
    {
      toggle: "Toggle (click to start/stop)",
      gate: "Gate (playhead inside extent)",
      fixed: "Fixed duration",
    },
    impulse.lifespanMode ?? "toggle",
  );
  // An emptied field reads as 5 seconds.
  const lifespan = numberField(
    "Duration (sec):",
    { min: 0.1, max: 300, step: 0.1 },
    impulse.lifespan ?? 5,
    5,
  );
  const playhead = checkField(
    "▶ Trigger on Playhead Enter",
    initial?.playheadTrigger ?? false,
    "trig-playhead",
  );

  // Impulse settings go in for "audioImpulse" alone: for another type the spread adds nothing,
  // though the hidden controls keep their values. In the same way, a duration of 8 is read as 8
  // under "fixed" and as null under "toggle" or "gate".
  const fields = (): TriggerConfig => ({
    type: type.read(),
    visualMode: visualMode.read(),
    label: label.read(),
    source: { path: path.read() },
    playback: {
      gain: gain.read(),
      pan: pan.read(),
      pitch: pitch.read(),
      fadeIn: fadeIn.read(),
      fadeOut: fadeOut.read(),
      order: order.read(),
      toggle: toggle.read(),
    },
    playheadTrigger: playhead.read(),
    ...(type.read() === "audioImpulse" && {
      impulse: {
        rate: rate.read(),
        jitter: jitter.read(),
        poly: poly.read(),
        panRandom: panRandom.read(),
        pitchRandom: pitchRandom.read(),
        lifespanMode: lifespanMode.read(),
        lifespan: lifespanMode.read() === "fixed" ? lifespan.read() : null,
      },
    }),
  });
  // The label is blanked, so changing it makes no difference to the cue, and its control is not
  // among those that the text follows below.
  const generate = () => triggerConfigToDSL({ id, trigger: { ...fields(), label: "" } });
  // Has to come after the fields: without an override, the box calls `generate` at once to fill
  // itself, and that reads each of them.
  const cueText = makeCueTextBox(generate, {
    override: initial?.dslOverride,
    placeholder: "Enable trigger and set source to see DSL...",
  });
  const written = [path, gain, pan, pitch, fadeIn, fadeOut, order, toggle, type];
  const writtenOfImpulse = [rate, jitter, poly, panRandom, pitchRandom, lifespanMode];
  // Moving one of these gives up a text written by hand: after an edit the badge says "edited",
  // and one step of the gain slider turns it back to "auto" with a newly made cue.
  for (const { control } of [...written, ...writtenOfImpulse]) {
    control.addEventListener("input", cueText.follow);
  }

  const impulseSection = section(
    "warning",
    "⚡ Impulse Settings",
    rate,
    jitter,
    poly,
    panRandom,
    pitchRandom,
    lifespanMode,
    lifespan,
  );
  // The duration's row lies inside this section, so it is seen only when the type is
  // "audioImpulse" and the lifespan is "fixed".
  showWhile(() => type.read() === "audioImpulse", type.control, impulseSection);
  showWhile(() => lifespanMode.read() === "fixed", lifespanMode.control, lifespan.row);
  return {
    parts: [
      ...[visualMode, label, type, path].map(({ row }) => row),
      section("grouped", "Playback Options", gain, pan, pitch, fadeIn, fadeOut, order, toggle),
      impulseSection,
      playhead.row,
      element(
        "div",
        { class: "cue-text-section" },
        element("div", { class: "vlm-dialog-row" }, element("strong", {}, "DSL Expression"), cueText.badge),
        cueText.area,
        element("div", { class: "vlm-dialog-hint" }, HINT),
      ),
    ],
    // The override is null while the text matches what the controls make, and also when it has
    // been emptied, so a trigger carries a text of its own only if somebody wrote one.
    read: () => ({ ...fields(), dslOverride: cueText.override() }),
    refresh: cueText.refresh,
  };
}
