import { isConnected, wordsOfRoom } from "../../core/room.ts";
import { serverClock } from "../../core/serverClock.ts";
import { fetchSteadily } from "../../files/fetchSteadily.ts";
import { localFolderEvents, localProjectFS } from "../../files/localProjectFS.ts";
import { addressOfFile, versionOf } from "../../files/projectFiles.ts";
import { savedAt } from "../../files/savedAt.ts";
import { textOf } from "../../files/textOf.ts";
import { sourceOf } from "../../score/drawingSource.ts";
import { lengthAsScore } from "../../score/mountScore.ts";
import { parseScore } from "../../score/parseScore.ts";
import { awaitScore, scoreDrawing } from "../../state/geometry.ts";
import { pageView } from "../../state/pageView.ts";
import { project, projectPath } from "../../state/project.ts";
import { onProject } from "../../state/projectLife.ts";
import { reloadCurrentPage } from "../../transport/pages/pageOverlay.ts";
import { showNotice } from "../../ui/noticeBar.ts";
import { areHandsAtWork } from "../../ui/pressedPointers.ts";
import { followFilesBeside } from "./filesBeside.ts";
import { reopenScore, reopenWhenFree, whenFree } from "./reopenScore.ts";
import { takeUpSave } from "./takeUpSave.ts";

/** Sees when a drawing program has saved the open score or page, so that every screen shows it without a reload. */
const POLL_MS = 2000;
/** Long enough for a save from inside this page to be seen and passed over. */
const OWN_SAVE_MS = 8000;

/** What this page knows of a file on the server. */
interface Watched {
  readonly drawing: Element | null;
  /** The version that it shows; null while that is unknown. */
  shown: string | null;
  /** One that holds no whole drawing, and how often it was found so. */
  damaged?: { readonly version: string; seen: number };
}

let watching: AbortController | null = null;
let quietUntil = 0;

/** This page is about to save the score itself: the change that follows reloads nothing. */
export function suppressScoreReload(ms = OWN_SAVE_MS): void {
  quietUntil = Date.now() + ms;
}

/** Shows what is on the screen as it has just been saved from here. */
export async function showSavedDrawing(): Promise<void> {
  const drawing = pageOnScreen() ? document.querySelector("#pageSVG") : scoreDrawing();
  const address = await addressOfFile(sourceOf(drawing)?.file ?? "");
  if ((await takeUpSave(drawing, address)) === "taken up") return;
  if (!(await reloadCurrentPage())) reopenScore();
}

/** Watches a score file of the open project from the version that was read; with null only the page on screen. */
export function watchForSaves(file: string | null, version: string | null = null): void {
  stopServerWatcher();
  localProjectFS.stopWatcher();
  if (file && localProjectFS.isActiveForProject(project.currentProject ?? "")) {
    localProjectFS.startWatcher(file);
  } else startServerWatcher(file && projectPath("") + encodeURIComponent(file), version);
}

function startServerWatcher(score: string | null, version: string | null): void {
  const watch = new AbortController();
  watching = watch;
  const files = new Map<string, Watched>();
  if (score) files.set(score, { drawing: null, shown: version });
  const look = async () => {
    if (!isCutOff()) {
      await checkFiles([score, pageOnScreen()], files, watch.signal);
      if (!watch.signal.aborted) await followOthers().catch(() => {});
    }
    if (!watch.signal.aborted) setTimeout(look, untilNextLook());
  };
  setTimeout(look, untilNextLook());
}

/** Ms until all screens look at once: else a shape whose cue was changed runs ahead on some, and jumps later. */
function untilNextLook(): number {
  return POLL_MS - ((serverClock.roughlyNow() ?? 0) % POLL_MS);
}

/** Whether the line is down: until they are back in the room, performers play on by the drawing that they know. */
const isCutOff = () => Boolean(wordsOfRoom()) && !isConnected();

function stopServerWatcher(): void {
  watching?.abort();
  watching = null;
}

function pageOnScreen(): string | null {
  const { mode, current } = pageView.pageState;
  return mode === "page" && current ? `${projectPath("pages")}${encodeURIComponent(current)}.svg` : null;
}

async function checkFiles(
  [score, page]: readonly (string | null)[],
  files: Map<string, Watched>,
  signal: AbortSignal,
): Promise<void> {
  for (const url of [score, page]) {
    if (!url) continue;
    const shown = url === page ? document.querySelector("#pageSVG") : scoreDrawing();
    const last = files.get(url);
    // A page that comes again may come as it was read ahead.
    const file = last && (url === score || last.drawing === shown) ? last : { drawing: shown, shown: null };
    files.set(url, file);
    // The server may be away for a moment.
    const isAnother = await takeUpFile(url, file, signal, shown).catch(() => false);
    if (!isAnother) continue;
    if (Date.now() < quietUntil) {
      console.log("[serverWatch] File changed — reload suppressed (DSL edit in progress)");
      continue;
    }
    if (url === score) {
      console.log("[serverWatch] Score changed on server — reloading...");
      reopenWhenFree();
      return;
    }
    renewPage();
  }
}

function renewPage(): void {
  whenFree(areHandsAtWork, async () => {
    if (!(await reloadCurrentPage())) reopenWhenFree();
  });
}

/** What the drawings show of other files is put there as they open. */
async function followOthers(): Promise<void> {
  const score = scoreDrawing();
  const page = pageOnScreen() ? document.querySelector("#pageSVG") : null;
  const touched = await followFilesBeside([score, page].filter((each) => each !== null));
  if (score && touched.includes(score)) reopenWhenFree();
  else if (touched.length > 0) renewPage();
}

/**
 * Brings each save to the screen, once the whole drawing is there: many programs write a large file bit by bit. Answers
 * true when the drawing has to be opened anew.
 */
async function takeUpFile(
  url: string,
  file: Watched,
  signal: AbortSignal,
  shown: Element | null,
): Promise<boolean> {
  const answer = await fetchSteadily(url, { method: "HEAD" });
  signal.throwIfAborted();
  const version = versionOf(answer);
  if (!version || version === file.shown) return false;
  if (file.shown === null && (await isAsShown(url, shown))) {
    file.shown = version;
    return false;
  }
  if (version === file.damaged?.version) {
    file.damaged.seen++;
    if (file.damaged.seen === 2) tellDamaged(url);
    return false;
  }
  const address = new URL(url, document.baseURI).href;
  const taking = await takeUpSave(shown, address);
  const isAnother = taking === "another drawing" && (await isWhole(address, shown));
  if (taking === "taken up" || isAnother) file.shown = version;
  else file.damaged = { version, seen: 1 };
  return isAnother;
}

/** The file may have been saved between its reading and the first look at it. */
async function isAsShown(url: string, shown: Element | null): Promise<boolean> {
  const source = sourceOf(shown);
  return !source || source.text === (await textOf(await fetchSteadily(url)));
}

/** Whether the browser can show the drawing, asked before the one on the screen makes way for it. */
async function isWhole(address: string, shown: Element | null): Promise<boolean> {
  const answer = await fetchSteadily(address);
  const text = await textOf(answer);
  try {
    const drawing = parseScore(text);
    const length = lengthAsScore(drawing, { file: sourceOf(shown)?.file, saved: savedAt(answer) });
    // One that says nothing of its size is measured once it is on the screen.
    if (shown === scoreDrawing() && length.drawn) awaitScore(length);
    return true;
  } catch (error) {
    console.warn("[serverWatch] The saved drawing is not whole:", error);
    return false;
  }
}

function tellDamaged(url: string): void {
  const file = decodeURIComponent(url.slice(url.lastIndexOf("/") + 1));
  showNotice(`${file} was saved with a fault. This screen keeps the drawing from before; save it once more.`);
}

onProject("opening", () => watchForSaves(null));
localFolderEvents.scoreChanged.on(async ({ file }) => {
  const address = await addressOfFile(file);
  const shown = scoreDrawing();
  if ((await takeUpSave(shown, address)) !== "another drawing" || !(await isWhole(address, shown))) return;
  if (Date.now() < quietUntil) {
    console.log("[localFS] Score changed — reload suppressed (browser DSL edit)");
    return;
  }
  console.log("[localFS] Score changed on disk — reloading...");
  reopenWhenFree();
});
