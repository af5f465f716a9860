import { edgesOf } from "../../engine/cueEdges.ts";
import { cueUid } from "../../engine/cueUid.ts";
import { shouldPlayOnThisClientDSL } from "../../engine/roles.ts";
import { cueParameter, isSwitchedOn } from "../../parser/cueParameter.ts";
import { noteProblem } from "../../score/problems.ts";
import { poolPath } from "../../sound/pools/poolFolder.ts";
import { type CueEntry, cueState } from "../../state/cueState.ts";
import { onProject } from "../../state/projectLife.ts";

/**
 * Cues without a uid are called after their file or folder, and those of one name have one voice: the second changes what
 * the first plays. That can be meant. A composer who has only copied a shape wants to know.
 */
export function noteSharedVoices(cues: readonly CueEntry[]): void {
  const lastOf = new Map<string, number>();
  const alone = cues.flatMap((entry) => {
    const file = shouldPlayOnThisClientDSL(entry.ast) ? calledAfter(entry) : null;
    const edges = file === null ? null : edgesOf(entry);
    return file !== null && edges ? { ...edges, file } : [];
  });
  for (const { leading, trailing, file } of alone.sort((a, b) => a.leading - b.leading)) {
    const last = lastOf.get(file) ?? Number.NEGATIVE_INFINITY;
    if (leading < last)
      noteProblem(
        `voices/${file}`,
        `shapes that overlap play “${file}” with one voice: the second changes the first, and ends it. Give each a uid of its own, such as “uid:second”.`,
      );
    lastOf.set(file, Math.max(last, trailing));
  }
}

/** The file or folder; null for a cue with a name or voices of its own. */
function calledAfter({ ast, element }: CueEntry): string | null {
  if (ast.type === "cueAudioImpulse") return cueParameter(ast, "uid") === undefined ? poolPath(ast) : null;
  if (ast.type !== "cueAudio" || isSwitchedOn(ast, "toggle")) return null;
  const file = String(ast.src ?? "").trim();
  return cueUid(ast, element) === file && Number(cueParameter(ast, "poly") ?? 1) === 1 ? file : null;
}

onProject("drawn", () => noteSharedVoices(cueState.cues));
