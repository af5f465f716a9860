/*
 * Draws an oscilloscope for each synth voice that has a place to show it, driven by the events
 * that voices send. Importing it is enough to subscribe. A voice enters the shared map once its
 * scope is rendered, later events change the label there, and its end takes it out again. Voices
 * without an entry are passed over silently, so events need not check whether a display exists.
 */
import type { ParamsOf } from "../../parser/ast.ts";
import {
  type Oscilloscope,
  renderScope,
  type ScopeOrder,
  scopes,
} from "../../sound/displays/oscilloscope.ts";
import { displayTarget } from "../../sound/displays/target.ts";
import { hasNoWaveform } from "../../sound/labels/voiceBoxes.ts";
import { getPlaybackClientsFromEl } from "../../sound/labels/waveformTexts.ts";
import { createLiveAudioRect, removeLiveAudioRect } from "../../sound/liveRects/liveRects.ts";
import { nextSoundColor } from "../../sound/nextSoundColor.ts";
import { scoreDrawing } from "../../state/geometry.ts";
import type { Step } from "./stepPattern.ts";
import { type LiveValues, synthColour, synthLabel } from "./synthLabel.ts";
import { onSynth, type SynthVoice } from "./synthVoice.ts";

/** Each voice shows its waves on its element, and above them what sounds now. */
const shown = new Map<SynthVoice, Oscilloscope>();

onSynth((voice, event) => {
  switch (event.state) {
    case "start":
      // Others may begin in the same frame, and should not wait for a drawing.
      queueMicrotask(() => {
        // A very short voice may have ended before this task runs; a scope started then would
        // never be stopped.
        if (!voice.isOver) show(voice);
      });
      break;
    case "update":
      describe(voice, null);
      break;
    case "step":
      describe(voice, event.step);
      break;
    default:
      hide(voice);
  }
});

/** Where a synth's waves show before it sounds, and after. */
export function displayOf(uid: string): string {
  // Rendering, the lookup of another synth's scope and the removal of a made rectangle rely on
  // this same id.
  return `scope-${uid}`;
}

/** What its display looks like, whatever sounds. */
export function lookOf(params: ParamsOf<"cueSynth">, element: Element, live: LiveValues = {}) {
  const wave = String(params["wave"] ?? "sine");
  const playbackClients = getPlaybackClientsFromEl(element);
  return {
    wave,
    label: synthLabel(params, wave, { ...live, playbackClients }),
    color: synthColour(params),
    backgroundColor: element.getAttribute("data-playback-background") ?? undefined,
  };
}

function show(voice: SynthVoice): void {
  const order = orderOf(voice);
  const scope = order && renderScope(order);
  if (!scope) return;
  shown.set(voice, scope);
  scope.start(voice.sound.graph.analyser);
  // Updates that came before the scope was in the map were dropped, so the label is brought up to
  // date here.
  describe(voice, null);
}

function describe(voice: SynthVoice, step: Step | null): void {
  shown.get(voice)?.setLook({ label: labelOf(voice, step), wave: voice.sound.source.wave });
}

function hide(voice: SynthVoice): void {
  const scope = shown.get(voice);
  // Must come before the search below, or the voice would count itself as one that still needs the
  // place.
  shown.delete(voice);
  scope?.stop();
  // The picture that stays is that of the cue.
  if (voice.uid !== voice.cueUid) scope?.scope.dispose();
  // A place that was made for the sound alone goes with it.
  if (!voice.element && ![...shown.keys()].some(({ cueUid }) => cueUid === voice.cueUid))
    removeLiveAudioRect(displayOf(voice.cueUid));
}

/**
 * Null means that the voice sounds without a display: none is wanted, or no host is found.
 */
function orderOf({ uid, cueUid, element, params }: SynthVoice): ScopeOrder | null {
  const { waveform = "self" } = params;
  if (hasNoWaveform(waveform)) return null;
  const isOneOfMany = uid !== cueUid;
  const extent = isOneOfMany ? null : undefined;
  if (element) return { uid: displayOf(uid), element, target: waveform, extent, ...lookOf(params, element) };
  const drawing = scoreDrawing();
  // Without an element, "self" gets a rectangle named after the cue, shared by all its voices.
  // Another target is looked up in the drawing first, then among the scopes by uid.
  const host =
    waveform === "self"
      ? drawing && createLiveAudioRect(drawing, displayOf(cueUid))
      : (displayTarget(waveform, drawing) ?? scopes.get(displayOf(String(waveform)))?.target);
  if (!host) return null;
  // Several voices can share one host, so a guest gets the next colour in place of the cue's own,
  // which the later spread overrides.
  const isGuest = isOneOfMany || waveform !== "self";
  const look = lookOf(params, host);
  return { uid: displayOf(uid), element: host, extent, ...look, ...(isGuest && { color: nextSoundColor() }) };
}

function labelOf({ params, element, sound }: SynthVoice, step: Step | null) {
  return synthLabel(params, sound.source.wave, {
    pitch: sound.pitchOf(step),
    pitchIndex: step?.pitchIndex,
    lengthIndex: step?.lengthIndex,
    amp: sound.amp,
    playbackClients: getPlaybackClientsFromEl(element),
  });
}
