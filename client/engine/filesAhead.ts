import { onConnect } from "../core/room.ts";
import { readDrawingFile } from "../files/drawingFile.ts";
import { fetchAhead } from "../files/keptFiles.ts";
import { getPagesBase } from "../files/pageFiles.ts";
import { cuesIn } from "../parser/cueId.ts";
import { parseCueToAST } from "../parser/parseCue.ts";
import { filesBeside } from "../score/drawing/linkedFiles.ts";
import { preloadUseFolders } from "../score/macros/fragmentFolders.ts";
import { pageRegistry } from "../score/pageRegistry.ts";
import { parseScore } from "../score/parseScore.ts";
import { cueState } from "../state/cueState.ts";
import { onProject } from "../state/projectLife.ts";
import { edgesOf } from "./cueEdges.ts";
import { cueTextOf } from "./cueText.ts";
import { behaviourOf, type FilePlaces, type FoundCue } from "./defineCue.ts";
import { onMeasuring } from "./scanHooks.ts";

/**
 * Once a score is open, each device fetches what its cues will show, one file after the other, and so plays on by itself
 * when the network is gone. Those come first that the playhead meets first, and last the pages that no cue names.
 */
interface Wish {
  /** The cue's element; null for files that only hands open. */
  readonly element: Element | null;
  readonly files: () => readonly FilePlaces[] | Promise<readonly FilePlaces[]>;
}

interface Wishes {
  open: Wish[];
  /** Pages whose own files are here, or on their way. */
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
    const due = soonestFirst(own.open);
    own.open = [];
    for (const wish of due) {
      const { signal } = attempt;
      try {
        if (own === wishes) await fetchFiles(await wish.files(), own);
      } catch {
        (signal.aborted ? own.open : failed).push(wish);
      }
    }
  }
  // The next connection asks for them again.
  own.open = failed;
  own.state = "resting";
}

function soonestFirst(open: readonly Wish[]): Wish[] {
  const edges = new Map(cueState.cues.map((entry) => [entry.element, edgesOf(entry)]));
  const distanceTo = ({ element }: Wish) => {
    const place = element && edges.get(element);
    if (!place) return BY_HAND;
    return place.trailing < 0 ? PASSED : Math.max(0, place.leading);
  };
  const wishes = open.map((wish) => ({ wish, distance: distanceTo(wish) }));
  return wishes.sort((one, other) => one.distance - other.distance).map(({ wish }) => wish);
}

/** Distances in world units for what is fetched last: beyond all that the playhead still meets. */
const PASSED = Number.MAX_VALUE / 2;
const BY_HAND = Number.MAX_VALUE;

async function fetchFiles(files: readonly FilePlaces[], own: Wishes): Promise<void> {
  for (const places of files) {
    for (const address of places) {
      if (!(await fetchAhead(address, attempt.signal))) continue;
      if (address.startsWith(getPagesBase())) await fetchFilesOfPage(address, own);
      break;
    }
  }
}

async function fetchFilesOfPage(address: string, own: Wishes): Promise<void> {
  if (own.pages.has(address)) return;
  own.pages.add(address);
  try {
    for (const files of filesShownIn(await readDrawingFile(address), address))
      await fetchFiles(await files(), own);
  } catch (error) {
    own.pages.delete(address);
    throw error;
  }
}

/** What a page's drawing shows. Where it cannot be read, its composer hears of that as the page opens. */
function filesShownIn(text: string, address: string): Wish["files"][] {
  if (!SHOWS_FILES.test(text)) return [];
  try {
    const drawing = parseScore(text);
    const expressions = Array.from(drawing.querySelectorAll("*"), cueTextOf).flatMap(cuesIn);
    return [
      () => filesBeside(drawing, address).map(only),
      // These are kept where pages look for them.
      () => preloadUseFolders(drawing).then(() => []),
      ...expressions.map((expression) => () => filesOf(expression)),
    ];
  } catch {
    return [];
  }
}

function filesOf(expression: string): ReturnType<Wish["files"]> {
  try {
    const cue = parseCueToAST(expression);
    return (cue && behaviourOf(cue.type)?.shows?.(cue)) ?? [];
  } catch {
    return [];
  }
}

/** Finds out quickly whether a page names any file: most do not, and a large one takes long to parse. */
const SHOWS_FILES =
  /\b(?:href|src)\s*=\s*["'](?!#|data:)|\burl\(["']?(?!#|data:)|\b(?:image|text|video|page|use)\s*\(/;

const only = (address: string): FilePlaces => [address];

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
