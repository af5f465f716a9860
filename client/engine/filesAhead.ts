import { onConnect } from "../core/room.ts";
import { readDrawingFile } from "../files/drawingFile.ts";
import { fetchAhead } from "../files/keptFiles.ts";
import { getPagesBase } from "../files/pageFiles.ts";
import { cuesIn } from "../parser/cueId.ts";
import { parseCueToAST } from "../parser/parseCue.ts";
import { filesBeside } from "../score/drawing/linkedFiles.ts";
import { pageRegistry } from "../score/pageRegistry.ts";
import { parseScore } from "../score/parseScore.ts";
import { cueState } from "../state/cueState.ts";
import { onProject } from "../state/projectLife.ts";
import { edgesOf } from "./cuePlaces.ts";
import { cueTextOf } from "./cueText.ts";
import { behaviourOf, type FilePlaces, type FoundCue } from "./defineCue.ts";
import { onMeasuring } from "./scanHooks.ts";

/**
 * Once a score is open, each device fetches what its cues will show, one file after the other, and so plays on by itself
 * when the network is gone. Those come first that the playhead meets first, and last the pages that no cue names.
 */
interface Wish {
  /** Of the score: what a cue on a page shows is needed when that page is. Null for what only hands open. */
  readonly element: Element | null;
  readonly files: () => readonly FilePlaces[] | Promise<readonly FilePlaces[]>;
}

interface Wishes {
  readonly open: Wish[];
  /** Pages whose own cues and pictures are known. */
  readonly pages: Set<string>;
  state: "score opens" | "resting" | "fetching";
}

const noWishes = (): Wishes => ({ open: [], pages: new Set(), state: "score opens" });

let wishes = noWishes();
let attempt = new AbortController();

async function fulfil(own = wishes): Promise<void> {
  if (own.state !== "resting") return;
  own.state = "fetching";
  const failed: Wish[] = [];
  while (own === wishes && own.open.length > 0) {
    const wish = takeSoonest(own.open);
    const { signal } = attempt;
    try {
      for (const places of await wish.files()) await fetchFile(places, wish.element, own);
    } catch {
      (signal.aborted ? own.open : failed).push(wish);
    }
  }
  // The next connection asks for them again.
  own.open.push(...failed);
  own.state = "resting";
}

const only = (address: string): FilePlaces => [address];

async function fetchFile(places: FilePlaces, element: Element | null, own: Wishes): Promise<void> {
  for (const address of places) {
    if (address.startsWith(getPagesBase())) return lookThroughPage(address, element, own);
    if (await fetchAhead(address, attempt.signal)) return;
  }
}

async function lookThroughPage(address: string, element: Element | null, own: Wishes): Promise<void> {
  if (own.pages.has(address)) return;
  const text = await readDrawingFile(address);
  own.pages.add(address);
  if (!SHOWS_FILES.test(text)) return;
  const drawing = parseScore(text);
  own.open.push({ element, files: () => filesBeside(drawing, address).map(only) });
  for (const part of drawing.querySelectorAll("*"))
    for (const cue of cuesIn(cueTextOf(part))) own.open.push({ element, files: () => filesOf(cue) });
}

/** Most pages name no file, and a large one takes long to parse. */
const SHOWS_FILES =
  /\b(?:href|src)\s*=\s*["'](?!#|data:)|\burl\(["']?(?!#|data:)|\b(?:image|text|video|page)\s*\(/;

function filesOf(expression: string): ReturnType<Wish["files"]> {
  const cue = parseCueToAST(expression);
  return (cue && behaviourOf(cue.type)?.shows?.(cue)) ?? [];
}

function takeSoonest(open: Wish[]): Wish {
  const edges = new Map(cueState.cues.map((entry) => [entry.element, edgesOf(entry)]));
  const wayTo = ({ element }: Wish) => {
    const place = element && edges.get(element);
    if (!place) return BY_HAND;
    return place.trailing < 0 ? PASSED : Math.max(0, place.leading);
  };
  const ways = open.map(wayTo);
  const soonest = ways.reduce((best, way, index) => (way < ways[best]! ? index : best), 0);
  return open.splice(soonest, 1)[0]!;
}

/** World units: beyond all that the playhead still meets. */
const PASSED = Number.MAX_VALUE / 2;
const BY_HAND = Number.MAX_VALUE;

onMeasuring((found: readonly FoundCue[]) => {
  for (const { cue, element } of found) {
    const { shows } = behaviourOf(cue.type) ?? {};
    if (shows) wishes.open.push({ element, files: () => shows(cue) });
  }
  void fulfil();
});
onProject("opening", () => {
  attempt.abort();
  attempt = new AbortController();
  wishes = noWishes();
});
onProject("playable", () => {
  wishes.open.push({ element: null, files: () => Object.values(pageRegistry() ?? {}).map(only) });
  wishes.state = "resting";
  void fulfil();
});
// What was under way when the line died never comes to an end.
onConnect(() => {
  attempt.abort();
  attempt = new AbortController();
  void fulfil();
});
