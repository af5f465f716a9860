import { reasonOf } from "../../core/askServer.ts";
import { cueInName, plainId } from "../../parser/speltNames.ts";
import { element } from "../../ui/element.ts";
import { addLine, logOutput, output } from "./consoleLog.ts";
import { insertCueAtCursor } from "./editors.ts";
import { inOneLine } from "./expressions.ts";
import { suggestions } from "./target.ts";

/** Ids of the drawing itself, and of the programs that write it. */
const NO_TARGET = /^(?:defs|metadata|namedview|base|layer|sodipodi|inkscape)\d*$/i;

/** The cues that are worth running by hand. */
const CUE =
  /^(?:cue:)?(?:oscCtrl|osc|controlXY|ui|video|scale|scaleXY|rotate|o2p|page|text|fade|pause|speed|audio|audioPool|audioImpulse|synth|nav|stop|stopwatch|button|metro|metronome)\s*\(/i;

const LONGEST = 80;

/** The cues of a score that this window does not show, in their order. */
let scoreCueIds: readonly string[] = [];

export const scoreCues = (): readonly string[] => scoreCueIds;

export const isScoreCue = (text: string): boolean => scoreCueIds.includes(text);

/** Offers the elements of the project that the address names as targets, and lists its cues. */
export async function fetchScoreElements(): Promise<void> {
  const project = new URLSearchParams(location.search).get("project");
  if (!project) {
    logOutput("no ?project= in URL -- cannot fetch elements", "err");
    return;
  }
  try {
    const ids = await readIds(`/scores/${encodeURIComponent(project)}/score.svg`);
    suggestions.replaceChildren(...ids.map((value) => element("option", { value })));
    scoreCueIds = ids.filter((id) => CUE.test(id));
    logOutput(`${ids.length} elements, ${scoreCueIds.length} cues in ${project}`);
    for (const [index, cue] of scoreCueIds.entries()) addLine(cueLine(cue, index));
    if (scoreCueIds.length > 0) logOutput("ctrl+j to browse cues, click to insert");
  } catch (error) {
    logOutput(`fetch score failed: ${reasonOf(error)}`, "err");
  }
}

async function readIds(path: string): Promise<string[]> {
  const answer = await fetch(path);
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  const drawing = new DOMParser().parseFromString(await answer.text(), "image/svg+xml");
  if (drawing.querySelector("parsererror")) throw new Error("the drawing is damaged");
  const ids = Array.from(drawing.querySelectorAll("[id]"), (each) =>
    inOneLine(cueInName((name) => each.getAttribute(name)) || plainId(each.id)),
  );
  return ids.filter((id) => id !== "" && !NO_TARGET.test(id));
}

function cueLine(cue: string, index: number): HTMLElement {
  const text = cue.length > LONGEST ? `${cue.slice(0, LONGEST - 3)}...` : cue;
  const line = element(
    "button",
    { type: "button", class: "livecode-cue", "data-index": String(index) },
    text,
  );
  line.addEventListener("click", () => insertCueAtCursor(cue));
  return line;
}

/** Shows which cue is at hand; -1 for none. Its line may have left the log. */
export function highlightBrowseEntry(index: number): void {
  for (const line of output.querySelectorAll<HTMLElement>(".livecode-cue")) {
    const isHere = line.dataset["index"] === String(index);
    line.classList.toggle("browsing", isHere);
    if (isHere) line.scrollIntoView({ block: "nearest" });
  }
}
