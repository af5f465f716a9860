import { onRegionJoined } from "../engine/checkCueTriggers.ts";
import { isPlayheadAt } from "../engine/cuePlaces.ts";
import { cueUid } from "../engine/cueUid.ts";
import { fireCue } from "../engine/fireCue.ts";
import { secondsInside } from "../engine/meetingTime.ts";
import { isSounding } from "../engine/sounds.ts";
import type { CueAst } from "../parser/ast.ts";
import type { CueType } from "../parser/kinds/cueKinds.ts";
import { transport } from "../state/transport.ts";
import { isAudioAwake } from "./graph/audioContext.ts";

/** By the touch that lets the page sound, a performer joins what is under way, and does not play it anew. */
export function isJoinedByTouch(cue: CueAst, element: Element): boolean {
  return !isAudioAwake() && transport.isPlaying && isPlayheadAt(element, cue.type) === true;
}

/** What one hit of a pool has drawn on the other pages is known to them alone. */
const JOINED: ReadonlySet<CueType> = new Set<CueType>(["cueAudio", "cueAudioImpulse", "cueSynth"]);

// Whoever comes late, jumps into the middle of a long sound, or may sound only now, hears it from where it would be.
onRegionJoined((entry) => {
  const { ast, element } = entry;
  if (!JOINED.has(ast.type) || isSounding(cueUid(ast, element))) return;
  void fireCue(ast, { element, missed: secondsInside(entry) });
});
