import { publish } from "../../core/pageGlobals.ts";
import { noteProblem } from "../../score/problems.ts";
import { pageView } from "../../state/pageView.ts";
import { drawingScope } from "../../state/project.ts";
import { mountPage, wakePage } from "./mountPage.ts";
import { type PageWait, type SkipActions, waitForEnd } from "./pageCountdown.ts";
import { readAhead, readPageFile, takePage } from "./pageFile.ts";
import type { Turn } from "./pageTurner.ts";

/** The next page is read once more this long before its turn, in ms. */
const READ_AGAIN_MS = 1500;
const FADE_MS = 500;

/** The page on screen and its end. */
let waiting: PageWait | null = null;
let fading: ReturnType<typeof setTimeout> | undefined;

/** Shows one page over the score until its end. Answers false for a page that could not be shown. */
export async function showPageOverlay(turn: Turn, skip: SkipActions): Promise<boolean> {
  const { page, next } = turn;
  endPage();
  keepOverlay();
  pageView.pageState = { mode: "page", current: page };
  setPageInURL(page);

  let isReadAgain = false;
  const wait = waitForEnd(turn, skip, (remaining) => {
    if (!next || isReadAgain || remaining > READ_AGAIN_MS) return;
    isReadAgain = true;
    readAhead(next);
  });
  waiting = wait;
  const isShown = await renderPageContent(page, takePage(page), () => waiting === wait);
  if (!isShown) wait.end();
  else if (next) readAhead(next);
  await wait.isOver;
  if (waiting === wait) waiting = null;
  return isShown;
}

/** Mounts a page once it has been read, unless the screen has gone to something else meanwhile. */
async function renderPageContent(
  page: string,
  reading: Promise<string>,
  isWanted: () => boolean,
): Promise<boolean> {
  const content = document.getElementById("singlePage-content");
  if (!content) {
    console.error("[Page] ❌ Missing page overlay DOM elements.");
    return false;
  }
  const drawing = drawingScope();
  try {
    const text = await reading;
    if (isWanted()) void wakePage(mountPage(text, page, content)).catch(complain);
    else if (pageView.pageState.mode === "scroll")
      console.log("[Page] Return to score requested while loading — not showing.");
    return true;
  } catch (error) {
    complain(error);
    const hint = /\.svg$/i.test(page) ? " Cues name pages without “.svg”." : "";
    noteProblem(`page(${page})`, `the page “${page}” is missing, or cannot be read.${hint}`, drawing);
    return false;
  }

  function complain(error: unknown): void {
    console.error(`[Page] ❌ Failed to load page "${page}":`, error);
  }
}

/** Ends the page that waits for its time or for somebody to leave it. */
export function endPage(): void {
  waiting?.end();
  waiting = null;
}

/** Whether the seconds of a page are running. */
export function isPageTimed(): boolean {
  return waiting?.isTimed ?? false;
}

/** To be called when the end of the page on screen has moved. */
export function lookAtPageAgain(): void {
  waiting?.lookAgain();
}

/** Mounts the page on screen anew, from its file; its time goes on. */
export async function reloadCurrentPage(): Promise<boolean> {
  const { mode, current } = pageView.pageState;
  if (mode !== "page" || !current) return false;
  console.log(`[Page] "${current}" changed on disk — reloading page`);
  return renderPageContent(current, readPageFile(current), () => pageView.pageState.current === current);
}

/** Lets the overlay fade, then has everything of it cleared away. */
export function fadeOverlay(clear: () => void): void {
  const overlay = document.getElementById("singlePage-container");
  if (overlay) Object.assign(overlay.style, { transition: `opacity ${FADE_MS}ms ease`, opacity: "0" });
  clearTimeout(fading);
  fading = setTimeout(clear, FADE_MS);
  // Another project has been opened meanwhile: what was to follow is no concern of its score.
  drawingScope()?.add(keepOverlay);
}

/** Stops the fading of the overlay: a page that opens meanwhile stays on screen. */
export function keepOverlay(): void {
  clearTimeout(fading);
  const overlay = document.getElementById("singlePage-container");
  if (overlay) Object.assign(overlay.style, { transition: "", opacity: "" });
}

/** Keeps the address equal to the screen, so that a reload comes back here. Turning pages makes no history. */
export function setPageInURL(page: string): void {
  const address = new URL(location.href);
  if ((address.searchParams.get("page") ?? "") === page) return;
  if (page) address.searchParams.set("page", page);
  else address.searchParams.delete("page");
  history.replaceState(history.state, "", address);
}

publish({ reloadCurrentPage, setPageInURL });
