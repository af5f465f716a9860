/*
 * Polls the server for console lines and keeps the latest in a box that can be folded away.
 * initServerLog restores the folded state and starts followLog, which sends the last `seq` it was
 * given, so that the server can tell what is new. append adds the entries and trims the box. When
 * the loop ends, watchForLoss finds out whether the server still answers.
 */
import { storage } from "../../core/storage.ts";
import { element } from "../../ui/element.ts";
import { askRoute } from "./askRoute.ts";
import { watchForLoss } from "./restart.ts";

interface LogEntry {
  /** Milliseconds since the epoch. */
  readonly ts: number;
  readonly text: string;
  readonly level: string;
}

const OPEN_KEY = "velmoraHostLogOpen";
const POLL_EVERY_MS = 1500;
const MOST_LINES = 600;
/** A reader this near to the end, in pixels, wants to see what comes. */
const AT_END = 8;

const box = document.getElementById("log")!;
const toggle = document.getElementById("log-toggle")!;

/** Shows what the server writes to its own console, as it writes it. */
export function initServerLog(): void {
  openLog(storage.get(OPEN_KEY) !== "");
  toggle.addEventListener("click", () => openLog(box.classList.contains("hidden")));
  void followLog();
}

function openLog(open: boolean): void {
  box.classList.toggle("hidden", !open);
  toggle.setAttribute("aria-expanded", String(open));
  document.getElementById("log-arrow")!.textContent = open ? "▾" : "▸";
  storage.set(OPEN_KEY, open ? "1" : "");
  if (open) box.scrollTop = box.scrollHeight;
}

/** Ends at the first refusal or failure; guests are refused. */
async function followLog(): Promise<void> {
  let logSeq = 0;
  while (true) {
    const answer = await askRoute<{ ok: boolean; entries: LogEntry[]; seq: number }>(
      `/api/server-log?since=${logSeq}`,
    ).catch(() => undefined);
    if (answer?.ok !== true) return watchForLoss();
    document.getElementById("log-section")!.classList.remove("hidden");
    append(answer.entries ?? []);
    // An answer without `seq` leaves the position where it was.
    logSeq = answer.seq ?? logSeq;
    await new Promise((resolve) => setTimeout(resolve, POLL_EVERY_MS));
  }
}

function append(entries: readonly LogEntry[]): void {
  if (entries.length === 0) return;
  // Measured before the new lines raise scrollHeight. At 1000 high, 300 visible and scrolled to
  // 695, 5 pixels remain, so the view follows; a reader further up stays put.
  const wasAtEnd = box.scrollHeight - box.scrollTop - box.clientHeight <= AT_END;
  box.append(...entries.map(lineOf));
  // The oldest go first: 590 lines and 20 new ones lose ten.
  while (box.children.length > MOST_LINES) box.firstElementChild?.remove();
  if (wasAtEnd) box.scrollTop = box.scrollHeight;
}

function lineOf({ ts, text, level }: LogEntry): HTMLElement {
  const time = new Date(ts).toLocaleTimeString("en-GB", { hour12: false });
  return element("div", { class: level }, `${time}  ${text}`);
}
