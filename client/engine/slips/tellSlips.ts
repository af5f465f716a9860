import { readStrictly } from "../../parser/parseCue.ts";
import { inWords, nameForPeople } from "../../score/drawnName.ts";
import { noteProblem } from "../../score/problems.ts";
import { drawingScope } from "../../state/project.ts";
import { cueTextOf } from "../cueText.ts";
import type { FoundCue } from "../defineCue.ts";
import { missingShapes } from "./missingShapes.ts";
import type { Slip } from "./slip.ts";
import { slipsIn } from "./slipsIn.ts";

/** How long the search for slips works in one go, in ms: whoever opens a large score need not wait for it. */
const WORK_MS = 5;
const REST_MS = 50;

/** Tells the composer what is mistyped in cues that play all the same. */
export function tellSlips(found: readonly FoundCue[]): void {
  look(found).catch((error) => console.error("[score] Mistakes in its cues are not told:", error));
}

async function look(found: readonly FoundCue[]): Promise<void> {
  const drawing = drawingScope();
  // Of many shapes with the same cue, one speaks for all.
  const bearers = new Map(found.map(({ element, expression }) => [expression, element]));
  let restAt = performance.now() + WORK_MS;
  for (const [expression, element] of bearers) {
    if (performance.now() > restAt) {
      await new Promise((resolve) => setTimeout(resolve, REST_MS));
      restAt = performance.now() + WORK_MS;
    }
    if (drawing?.signal.aborted) return;
    if (!element.isConnected) continue;
    for (const { text, at } of slipsOn(expression, element)) {
      const problem = `${bearerOf(expression, element)}: ${text}`;
      console.warn(`[score] ${problem}`);
      const stands = () => {
        if (!element.isConnected || !cueTextOf(element)?.includes(expression)) return false;
        return slipsOn(expression, element).some((slip) => slip.text === text);
      };
      noteProblem(`${expression} ${at}`, problem, drawing, stands);
    }
  }
  console.log(`[score] Looked for mistakes in ${bearers.size} cues`);
}

function slipsOn(expression: string, element: Element): Slip[] {
  return [...slipsIn(expression), ...missingShapes(readStrictly(expression).cues, element)];
}

/** How the log calls an element: one without a name is known by its cue. */
function bearerOf(cue: string, element: Element): string {
  if (nameForPeople(element)) return inWords(element);
  return `${inWords(element)} with ${cue.length > SHOWN_LETTERS ? `${cue.slice(0, SHOWN_LETTERS)}…` : cue}`;
}

const SHOWN_LETTERS = 30;
