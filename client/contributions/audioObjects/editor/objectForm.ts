/*
 * Joins the fields of an audio object into one body and reads them back as what is to be stored. A
 * change in a field bubbles up to the body, where follow decides whether the cue's text is made
 * anew, refreshed or left alone. The text box draws on readTrigger for the text it makes. While
 * the text alone counts, the controls it makes needless are switched off, but they keep their
 * values and are still read. Fields marked free stay out of all this.
 */
import { element } from "../../../ui/element.ts";
import { makeTabs } from "../../../ui/tabs.ts";
import { makeCueTextBox } from "../../editors/cueTextBox.ts";
import { choiceField, textField } from "../../editors/fields.ts";
import { playersField } from "../../editors/playersField.ts";
import { sourceField } from "../../editors/sourceField.ts";
import { asOwnCue } from "../../triggers/ownCue.ts";
import type { TriggerConfig, TriggerType } from "../../triggers/triggerConfig.ts";
import { triggerConfigToDSL } from "../../triggers/triggerConfigToDSL.ts";
import type { AudioObject } from "../audioObjects.ts";
import { withPlayers } from "./changeTogether.ts";
import { makeCueTextSection } from "./cueTextSection.ts";
import { makeEffectsTab } from "./effectsTab.ts";
import { free } from "./formPart.ts";
import { makeImpulseTab } from "./impulseTab.ts";
import { makeLookFields } from "./lookFields.ts";
import { makePlaybackTab } from "./playbackTab.ts";
import { makeSynthTab } from "./synthTab.ts";

/** What an editor says of an audio object; where it lies is said on the score. */
export type ObjectDraft = Required<Pick<AudioObject, "scope" | "playbackClients" | "waveform">> & {
  /** Null for a new object. */
  readonly trigger: TriggerConfig | null;
};

/**
 * After reading there is always a trigger, also for a new object whose draft had null.
 */
export type WrittenObject = ObjectDraft & { readonly trigger: TriggerConfig };

const TYPES: Readonly<Record<TriggerType, string>> = {
  audio: "Audio (single file)",
  audioPool: "Audio Pool (folder, random/shuffle)",
  audioImpulse: "Audio Impulse (rapid fire)",
  synth: "Synth (oscillator)",
};

/** What an audio object plays, and folded away all else that can be said of it, on five tabs. */
export function makeObjectForm(id: string, { scope, playbackClients, waveform, trigger }: ObjectDraft) {
  const type = choiceField("Type:", TYPES, trigger?.type ?? "audio");
  const label = free(textField("Label:", trigger?.label ?? "", "Display name"));
  // The text box is made further down, so it is named inside a function that must not run before
  // then.
  const source = sourceField(trigger?.source?.path ?? "", () => text.follow());
  const look = makeLookFields(waveform);
  const scopes = { local: "Local (only me)", shared: "Shared (all performers)" };
  const audience = free(choiceField("Scope:", scopes, scope));
  const players = playersField("Playback:", playbackClients);
  const playback = makePlaybackTab(trigger);
  const impulse = makeImpulseTab(trigger);
  const synth = makeSynthTab(trigger);
  const effects = makeEffectsTab(trigger);

  // Reads every tab that the chosen type uses. Impulse and synth settings are left out for other
  // types, and a synth has null as its source, even if a path is still in the hidden field.
  function readTrigger(): TriggerConfig {
    const kind = type.read();
    const isSynth = kind === "synth";
    // Effects go into the playback for every type, and for a synth into its own settings as well.
    const played = { ...playback.read(), ...effects.read() };
    return {
      type: kind,
      visualMode: "audio",
      label: label.read(),
      inPoint: null,
      outPoint: null,
      source: isSynth ? null : { path: source.read() },
      playback: played,
      playheadTrigger: (isSynth ? synth : playback).playheadTrigger(),
      ...(kind === "audioImpulse" && { impulse: { ...playback.readVariation(), ...impulse.read() } }),
      ...(isSynth && { synth: { ...synth.read(), ...effects.read() } }),
    };
  }

  // The label is emptied for the text only: a new name must not change the cue, though it is
  // stored with the trigger.
  const text = makeCueTextBox(
    () =>
      triggerConfigToDSL({ id, trigger: { ...readTrigger(), label: "" }, playbackClients: players.read() }),
    {
      override: trigger?.dslOverride,
      isAlone: trigger?.dslOnlyMode,
      placeholder: "Set source to see DSL...",
    },
  );
  const { section, isAlone } = makeCueTextSection(text, Boolean(trigger?.dslOnlyMode), disable);

  const tabs = makeTabs("audio-object", [
    {
      name: "Source",
      content: [type.row, label.row, ...look.parts, audience.row, players.row, section],
    },
    { name: "Playback", content: playback.parts },
    { name: "Impulse", content: impulse.parts },
    { name: "Synth", content: synth.parts },
    { name: "Effects", content: effects.parts },
  ]);
  // The tabs themselves must stay usable while the text alone counts, or the free fields on them
  // could not be reached.
  tabs.bar.dataset["free"] = "";
  // Unfolded at the start for a synth, whose source field is hidden, and where the text alone
  // counts, since that text lies inside.
  const more = element(
    "details",
    { open: trigger?.type === "synth" || isAlone() },
    element("summary", {}, element("strong", {}, "More")),
    tabs.bar,
    ...tabs.panels,
  );
  const body = element("div", { class: "editor-body" }, source.row, more);

  function showType(): void {
    const kind = type.read();
    source.row.hidden = kind === "synth";
    tabs.show("Playback", kind !== "synth");
    tabs.show("Impulse", kind === "audioImpulse");
    tabs.show("Synth", kind === "synth");
  }

  /** Switches the controls off, since the text alone says what sounds. */
  function disable(isOff: boolean): void {
    // The players are spared although their field is not free: their choice is written into the
    // text itself, even in this mode.
    for (const control of body.querySelectorAll<HTMLInputElement | HTMLButtonElement>("input, button")) {
      if (!control.closest("[data-free]") && control !== players.control) control.disabled = isOff;
    }
  }

  function follow({ target }: Event): void {
    if (!(target instanceof Element) || target.closest("[data-free]")) return;
    // The order matters: making the text anew here would throw away what was written by hand, so
    // only the playback in it is replaced.
    if (isAlone() && target === players.control) tellPlayers();
    else if (target.closest(".value-rows")) text.refresh();
    else text.follow();
  }

  /** Writes into the text who plays it: that holds also while the text alone counts. */
  function tellPlayers(): void {
    // With "Stage Left" and ana chosen, synth(freq:A4) becomes synth(freq:A4, playback:["Stage
    // Left", ana]). With nobody chosen the parameter goes.
    text.area.value = withPlayers(text.area.value, players.read());
  }

  type.control.addEventListener("change", showType);
  body.addEventListener("input", follow);
  body.addEventListener("change", follow);
  // The listeners hear only what changes from now on, so the stored type and the stored mode are
  // applied once by hand.
  showType();
  if (isAlone()) disable(true);
  return {
    body,
    source,
    read(): WrittenObject {
      // Null where the form makes the text: then no text is stored, and the cue goes on following
      // the fields. A text written by hand is given the object's own uid first.
      const written = text.override();
      const dslOverride = written && asOwnCue(written, id);
      return {
        scope: audience.read(),
        playbackClients: players.read(),
        waveform: look.read(),
        trigger: { ...readTrigger(), dslOverride, dslOnlyMode: isAlone() },
      };
    },
  };
}
