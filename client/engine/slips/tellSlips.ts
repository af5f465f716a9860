import { readStrictly } from "../../parser/parseCue.ts";
import { inWords, nameForPeople } from "../../score/drawnName.ts";
import { noteProblem } from "../../score/problems.ts";
import { drawingScope } from "../../state/project.ts";
import type { FoundCue } from "../defineCue.ts";
import { missingShapes } from "./missingShapes.ts";
import { slipsIn } from "./slipsIn.ts";

/** In ms. Whoever opens a large score waits for it, and not for this. */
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
    const { cues } = readStrictly(expression);
    for (const { text, at } of [...slipsIn(expression), ...missingShapes(cues, element)]) {
      const problem = `${bearerOf(expression, element)}: ${text}`;
      console.warn(`[score] ${problem}`);
      noteProblem(`${expression} ${at}`, problem);
    }
  }
  console.log(`[score] Looked for mistakes in ${bearers.size} cues`);
}

/** What nobody has named is known by its cue. */
function bearerOf(cue: string, element: Element): string {
  if (nameForPeople(element)) return inWords(element);
  return `${inWords(element)} with ${cue.length > SHOWN_LETTERS ? `${cue.slice(0, SHOWN_LETTERS)}…` : cue}`;
}

const SHOWN_LETTERS = 30;
