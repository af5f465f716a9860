import { pageView } from "../state/pageView.ts";
import { projectPath } from "../state/project.ts";

/**
 * Sees when the open score or page has been saved by a drawing program, so that every screen shows the change
 * without anybody pressing reload.
 */
const POLL_MS = 2000;
/** Long enough for a save from inside this page to be seen and passed over. */
const OWN_SAVE_MS = 8000;

let watching: AbortController | null = null;
let quietUntil = 0;
let remountPage: () => Promise<boolean> = async () => false;

/** Lets the page view show a saved page anew without a reload of everything. */
export function setPageRemount(remount: () => Promise<boolean>): void {
  remountPage = remount;
}

/** This page is about to save the score itself: the change that follows reloads nothing. */
export function suppressScoreReload(ms = OWN_SAVE_MS): void {
  quietUntil = Date.now() + ms;
}

/** Watches a score file, or with null only the page on screen. */
export function startServerWatcher(scoreUrl: string | null): void {
  stopServerWatcher();
  const watch = new AbortController();
  watching = watch;
  const seen = new Map<string, string | null>();
  const look = async () => {
    await checkFiles(scoreUrl, seen, watch.signal);
    if (!watch.signal.aborted) setTimeout(look, POLL_MS);
  };
  setTimeout(look, POLL_MS);
}

export function stopServerWatcher(): void {
  watching?.abort();
  watching = null;
}

async function checkFiles(score: string | null, seen: Map<string, string | null>, signal: AbortSignal) {
  const { mode, current } = pageView.pageState;
  const page =
    mode === "page" && current ? `${projectPath("pages")}${encodeURIComponent(current)}.svg` : null;
  for (const url of [score, page]) {
    if (!url || !(await hasChanged(url, seen, signal))) continue;
    if (Date.now() < quietUntil) {
      console.log("[serverWatch] File changed — reload suppressed (DSL edit in progress)");
    } else if (url !== page || !(await remountPage())) {
      console.log("[serverWatch] Score changed on server — reloading...");
      location.reload();
      return;
    }
  }
}

/** The first look at a file only remembers it. */
async function hasChanged(
  url: string,
  seen: Map<string, string | null>,
  signal: AbortSignal,
): Promise<boolean> {
  try {
    const response = await fetch(url, { method: "HEAD", signal });
    const modified = response.headers.get("Last-Modified");
    const before = seen.get(url);
    seen.set(url, modified ?? before ?? null);
    return before !== undefined && modified !== null && modified !== before;
  } catch {
    // The server may be away for a moment.
    return false;
  }
}
