/*
 * Turns one answer of the bulk editor into the fields that change in one object. The level is
 * changed first and the players after, so that a cue's text takes in both. The result is partial:
 * the caller spreads it over the object, and what is left out stays as it was.
 */
import { USUAL_LEVEL } from "../../../cues/synth/ranges.ts";
import { withParameter } from "../../../parser/cueParameters.ts";
import { quoteCueValue } from "../../../parser/quoteCueValue.ts";
import type { TriggerConfig } from "../../triggers/triggerConfig.ts";
import type { AudioObject } from "../audioObjects.ts";
import type { BulkChanges } from "./bulkEditor.ts";

const AMP = /\bamp\s*:\s*([\d.]+)/;

/** What a change of many objects means for one of them. */
export function changedTogether(
  { trigger }: AudioObject,
  { playbackClients, ampAdjust }: BulkChanges,
): Partial<AudioObject> {
  // At zero the trigger passes untouched; otherwise a written amp of 0.955 would be rewritten with
  // two decimals.
  const changed = ampAdjust === 0 ? trigger : louder(trigger, ampAdjust);
  // An empty list goes on past this line, since it means a choice that was made, unlike undefined.
  if (!playbackClients) return { trigger: changed };
  const { dslOverride } = changed;
  return {
    playbackClients,
    trigger: dslOverride ? { ...changed, dslOverride: withPlayers(dslOverride, playbackClients) } : changed,
  };
}

/** A cue written by hand says itself who plays it. */
export function withPlayers(cue: string, names: readonly string[]): string {
  // No names give an empty text and so null, which takes the parameter out of the cue.
  const written = names.map(quoteCueValue).join(", ");
  return withParameter(cue, "playback", written ? `[${written}]` : null);
}

function louder(trigger: TriggerConfig, by: number): TriggerConfig {
  const { type, playback, synth, dslOverride } = trigger;
  // What is louder than usual already never becomes softer by being raised.
  const raise = (level: number) => Math.min(Math.max(1, level), Math.max(0, level + by));
  if (dslOverride) {
    const next = dslOverride.replace(AMP, (_, level) => `amp:${raise(Number(level)).toFixed(2)}`);
    return { ...trigger, dslOverride: next };
  }
  if (type === "synth") return { ...trigger, synth: { ...synth, amp: raise(synth?.amp ?? USUAL_LEVEL) } };
  return { ...trigger, playback: { ...playback, gain: raise(playback?.gain ?? 1) } };
}
