import { onRegionEnd } from "../engine/checkCueTriggers.ts";
import { onCueFound, onCuesReleased, onMeasuring } from "../engine/scanHooks.ts";
import type { CueType } from "../parser/ast.ts";
import { cueParameter } from "../parser/cueParameter.ts";
import { cueState } from "../state/cueState.ts";
import { onRelocate } from "../transport/relocate.ts";
import { bindAudioCueGestures } from "./audioCueGestures.ts";
import "./extents/extents.ts";
import { endSound, writtenFadeOut } from "./soundEnd.ts";
import { soundStateOf } from "./soundState.ts";

/** Cues that sound while the playhead is inside their region, and that a performer can play by hand. */

/** Seconds in which a sound fades that a jump, or the end of its cue, cuts short. */
const CUT_FADE = 0.15;

/** Seconds of fade at the end of the region, for a cue that names none. A synth ends by its own release. */
const REGION_FADES = new Map<CueType, number | undefined>([
  ["cueAudio", 0.3],
  ["cueAudioPool", 0.3],
  ["cueAudioImpulse", CUT_FADE],
  ["cueSynth", undefined],
]);

onMeasuring((found) => {
  for (const { element } of found) Object.assign(soundStateOf(element), { sounds: [], clicked: null });
});
for (const type of [...REGION_FADES.keys(), "cueMetronome"] as const) {
  onCueFound(type, ({ element, cue }) => {
    soundStateOf(element).sounds.push(cue);
    return undefined;
  });
}
for (const type of [...REGION_FADES.keys(), "cueVideo", "cueImage"] as const) {
  onCueFound(type, ({ element, cue }) => {
    const click = cueParameter(cue, "click");
    if (click === 0 || click === "0" || click === false) return undefined;
    soundStateOf(element).clicked = cue;
    bindAudioCueGestures(element);
    return undefined;
  });
}

onRegionEnd(({ ast, element }) => {
  if (REGION_FADES.has(ast.type)) endSound(ast, element, writtenFadeOut(ast) ?? REGION_FADES.get(ast.type));
});

onRelocate(() => {
  // A synth watches its region itself.
  for (const { ast, element } of cueState.cues)
    if (REGION_FADES.get(ast.type)) endSound(ast, element, CUT_FADE);
});

onCuesReleased((element) => {
  const state = soundStateOf(element);
  for (const cue of state.sounds) endSound(cue, element, CUT_FADE);
  Object.assign(state, { sounds: [], clicked: null });
});
