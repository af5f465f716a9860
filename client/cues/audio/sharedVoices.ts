import { edgesOf } from "../../engine/cuePlaces.ts";
import { cueUid } from "../../engine/cueUid.ts";
import { shouldPlayOnThisClientDSL } from "../../engine/roles.ts";
import { cueParameter, isSwitchedOn } from "../../parser/cueParameter.ts";
import { noteProblem } from "../../score/problems.ts";
import { type CueEntry, cueState } from "../../state/cueState.ts";
import { onProject } from "../../state/projectLife.ts";

/**
 * Cues without a uid are called after their file, and those of one name have one voice: the second changes what the first
 * plays. That can be meant. A composer who has only copied a shape wants to know.
 */
export function noteSharedVoices(cues: readonly CueEntry[]): void {
  const lastOf = new Map<string, number>();
  const alone = cues.filter(isCalledAfterFile).flatMap((entry) => {
    const edges = edgesOf(entry);
    return edges ? { ...edges, file: cueUid(entry.ast, entry.element) } : [];
  });
  for (const { leading, trailing, file } of alone.sort((a, b) => a.leading - b.leading)) {
    const last = lastOf.get(file) ?? Number.NEGATIVE_INFINITY;
    if (leading < last)
      noteProblem(
        `voice ${file}`,
        `shapes that overlap play “${file}” with one voice: the second changes the first, and ends it. Give each a uid of its own, such as “uid:second”.`,
      );
    lastOf.set(file, Math.max(last, trailing));
  }
}

function isCalledAfterFile({ ast, element }: CueEntry): boolean {
  return (
    ast.type === "cueAudio" &&
    cueUid(ast, element) === String(ast.src ?? "").trim() &&
    Number(cueParameter(ast, "poly") ?? 1) === 1 &&
    !isSwitchedOn(ast, "toggle") &&
    shouldPlayOnThisClientDSL(ast)
  );
}

onProject("drawn", () => noteSharedVoices(cueState.cues));
