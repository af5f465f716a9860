import { readFileSync } from "node:fs";
import type { Page } from "playwright-core";

export interface TabMemory {
  /** Megabytes, at the worst moment since the beginning. */
  stop(): number;
}

/** Looks at what a page takes, which was opened last. */
export async function watchMemory(page: Page): Promise<TabMemory> {
  const tab = await processOf(page);
  let most = 0;
  const watch = setInterval(() => {
    most = Math.max(most, megabytesOf(tab));
  }, 200);
  return {
    stop() {
      clearInterval(watch);
      return most;
    },
  };
}

/** The page's own is the one that was begun last. */
async function processOf(page: Page): Promise<number> {
  const browser = await page.context().browser()!.newBrowserCDPSession();
  const { processInfo } = await browser.send("SystemInfo.getProcessInfo");
  return Math.max(...processInfo.filter(({ type }) => type === "renderer").map(({ id }) => id));
}

/** What a process has for itself, as a browser's task manager shows it: decoded sounds lie on no heap of scripts. */
function megabytesOf(process: number): number {
  const [, kilobytes] = /RssAnon:\s+(\d+)/.exec(readFileSync(`/proc/${process}/status`, "utf8")) ?? [];
  return Math.round(Number(kilobytes) / 1024);
}
