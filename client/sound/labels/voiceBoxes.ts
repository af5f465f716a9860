/*
 * Ties info boxes to elements and marks them while voices play. A box is made ahead by
 * `primeAudioOverlay`, or by the first voice that asks for one; the begin and end of voices then
 * keep its `sounding` set, on which the `is-active` class depends.
 */
import type { FileSoundType, ParamsOf } from "../../parser/ast.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { type AudioVoice, onVoiceBegun, onVoiceOver } from "../voices/audioVoice.ts";
import { formatAudioFileOverlay, parseOverlayLevel } from "./boxTexts.ts";
import { createAudioOverlay, type InfoBox } from "./infoBox.ts";
import { fmtNum } from "./valueTexts.ts";

/** The info boxes of sounds that show no waveform. They stand out while their sounds are heard. */

interface VoiceBox extends InfoBox {
  /**
   * Voices of one element may overlap, so the box stays marked until the last of them is over.
   */
  readonly sounding: Set<AudioVoice>;
}

const boxes = new WeakMap<Element, VoiceBox>();

/** Shows what a cue will play; nothing when its `overlay:` is off. */
export function primeAudioOverlay(element: Element, params: ParamsOf<FileSoundType>): void {
  const level = parseOverlayLevel(params["overlay"]);
  if (level > 0) addBox(element, formatAudioFileOverlay(params, level));
}

function addBox(element: Element, text: string): VoiceBox {
  const box = { ...createAudioOverlay(element, text), sounding: new Set<AudioVoice>() };
  boxes.set(element, box);
  // Forgets the box together with the element's cues, so that a later voice does not write into
  // one that is gone.
  scopeOf(element).add(() => boxes.delete(element));
  return box;
}

onVoiceBegun((voice) => {
  const { element, request } = voice.order;
  if (!element || !hasNoWaveform(request.waveform)) return;
  // A word such as `brief` is NaN here: the primed text then stays, but the box is still marked.
  const tellsValues = request.overlay === true || Number(request.overlay) > 0;
  const box = boxes.get(element) ?? (tellsValues ? addBox(element, voice.uid) : undefined);
  if (!box) return;
  const { filename, amp, speed } = voice._live;
  const rate = speed === 1 ? "" : ` speed:${fmtNum(speed)}`;
  if (tellsValues) box.update(`${filename} | amp:${fmtNum(amp)} loop:${request.loop ?? 1}${rate}`);
  box.sounding.add(voice);
  box.el.classList.add("is-active");
});

onVoiceOver((voice) => {
  const { element } = voice.order;
  const box = element && boxes.get(element);
  box?.sounding.delete(voice);
  if (box?.sounding.size === 0) box.el.classList.remove("is-active");
});

/** `waveform:none`, or 0. */
export function hasNoWaveform(waveform: unknown): boolean {
  return waveform === "none" || waveform === "0" || waveform === 0;
}
