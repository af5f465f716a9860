import { onLine } from "../core/lostLine.ts";
import { showNotice } from "../ui/noticeBar.ts";

/**
 * The server may have been updated since the page was opened. What a script imports from then on belongs to the new
 * program, which would start here beside the one that plays.
 */
const { dataset } = document.documentElement;
const UPDATED = "Velmora has been updated since this page was opened: reload the page.";

if (dataset.program) throw new Error(UPDATED);
dataset.program = "started";

/** Music plays on, but tools that load with their first use cannot come any more. */
onLine(async (isLost) => {
  if (isLost) return;
  const own = await fetch(import.meta.url, { method: "HEAD", cache: "no-store" }).catch(() => null);
  if (own?.status === 404) showNotice(UPDATED);
});
