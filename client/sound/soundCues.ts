import { onRegionEnd } from "../engine/checkCueTriggers.ts";
import { onAnyCueFound } from "../engine/scanHooks.ts";
import { stopAllSounds } from "../engine/sounds.ts";
import type { CueAst } from "../parser/ast.ts";
import { cueParameter } from "../parser/cueParameter.ts";
import { CUE_KINDS, type CueType, type CueTypeWith } from "../parser/kinds/cueKinds.ts";
import { scopeOf } from "../state/cueScope.ts";
import { cueState } from "../state/cueState.ts";
import { onProject } from "../state/projectLife.ts";
import { isCorrection, onRelocate } from "../transport/jumps/relocate.ts";
import { bindAudioCueGestures } from "./audioCueGestures.ts";
import "./displays/showVoices.ts";
import "./extents/extents.ts";
import "./joinSounds.ts";
import "./mute.ts";
import "./panic.ts";
import { endSound, endSoundWithCue, outlastsShape, writtenFadeOut } from "./soundEnd.ts";
import { soundStateOf } from "./soundState.ts";

/** Cues that sound while the playhead is inside their region, and that a performer can play by hand. */

/** Seconds in which a sound fades that a jump, or the end of its cue, cuts short. */
const CUT_FADE = 0.15;

/** Seconds of fade at the end of the region, for a cue that names none. A synth ends by its own release. */
const REGION_FADES: Partial<Record<CueType, number>> = {
  cueAudio: 0.3,
  cueAudioPool: 0.3,
  cueAudioImpulse: CUT_FADE,
  cueSynth: undefined,
} satisfies Record<CueTypeWith<{ sounds: true }>, number | undefined>;

onAnyCueFound(({ element, cue }) => {
  const { sounds, media } = CUE_KINDS[cue.type];
  if (sounds) endSoundWithCue(cue, element, CUT_FADE);
  // Audio objects answer to hands themselves, and tell the room.
  if (media && !refusesClicks(cue) && !element.hasAttribute("data-audio-object-id")) {
    const state = soundStateOf(element);
    if (!state.clicked) {
      bindAudioCueGestures(element);
      scopeOf(element).add(() => {
        state.clicked = null;
      });
    }
    state.clicked = cue;
  }
  return undefined;
});

function refusesClicks(cue: CueAst): boolean {
  const click = cueParameter(cue, "click");
  return click === 0 || click === "0" || click === false;
}

// Whoever plays on past a shape leaves its sound behind, and a jump leaves all of them.
onRegionEnd(({ ast, element }) => {
  if (ast.type in REGION_FADES && !outlastsShape(ast))
    endSound(ast, element, writtenFadeOut(ast) ?? REGION_FADES[ast.type]);
});

onRelocate(({ cause }) => {
  for (const { ast, element } of cueState.cues) {
    if (!(ast.type in REGION_FADES) || (isCorrection(cause) && outlastsShape(ast))) continue;
    endSound(ast, element, REGION_FADES[ast.type] && CUT_FADE);
  }
});

onProject("opening", () => stopAllSounds(CUT_FADE));
