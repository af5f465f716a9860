import { publish } from "../../core/pageGlobals.ts";
import { nameForAll } from "../../score/sharedElement.ts";
import { onOtherProject } from "../../state/followedProject.ts";
import { transport } from "../../state/transport.ts";
import { tellRoom } from "../room/tellRoom.ts";
import { type ViewNav, viewNavKey } from "./viewNavKey.ts";

/**
 * A page that opens and every way of leaving it happen to the whole room: the device where it happens tells the
 * others, and they do the same without telling it again.
 */

/** For so long, what others announce may be what this page has just done itself. */
const VIEW_NAV_DEDUPE_MS = 3000;

/** Above 0 while a change of view runs. What follows from it is not announced once more. */
let quiet = 0;
/** When each change of view was last made or heard of, by its key. */
const recent = new Map<string, number>();

export function broadcastViewNav(nav: ViewNav, element: Element | null = null): void {
  if (quiet > 0) return;
  const { playheadX } = transport;
  const isSent = tellRoom("view_nav", { ...nav, elementId: element && nameForAll(element), playheadX });
  if (isSent) noteViewNav(nav);
}

/** Runs a change of view that the room knows of, or is just being told. */
export function runViewNav<T>(change: () => T): T {
  quiet += 1;
  try {
    return change();
  } finally {
    quiet -= 1;
  }
}

export function noteViewNav(nav: ViewNav): void {
  // Whoever has left a page may open it once more at once.
  if (nav.kind === "return") recent.clear();
  else if (nav.kind !== "skip") recent.set(viewNavKey(nav), performance.now());
}

export function viewNavSeenRecently(nav: ViewNav): boolean {
  const now = performance.now();
  for (const [old, at] of recent) if (now - at >= VIEW_NAV_DEDUPE_MS) recent.delete(old);
  return recent.has(viewNavKey(nav));
}

onOtherProject(() => recent.clear());
publish({ broadcastViewNav });
