import { element } from "./element.ts";
import { liftNotices } from "./liftNotices.ts";

const SHORT_NOTICE_MS = 6000;
/** How long a notice stays, for each letter: one also looks at what it speaks of. */
const MS_PER_LETTER = 80;
const LOOK_MS = 1000;

export interface NoticeBar {
  readonly bar: HTMLElement;
  readonly message: HTMLElement;
  readonly buttons: HTMLElement;
}

/** Holds all notices, one above the other. */
const stack = element("div", { id: "notices" });
liftNotices(stack);

/** Keeps tools at the foot of the page, below all notices: none ever covers them. */
export function standBelowNotices(tools: HTMLElement): void {
  tools.classList.add("below-notices");
  stack.append(tools);
  showStack();
}

/** A bar at the foot of the page that asks for a decision; null when it is there already. */
export function openNoticeBar(id: string, buttons: readonly HTMLElement[]): NoticeBar | null {
  if (document.getElementById(id)) return null;
  const message = element("div", { class: "notice-message" });
  const row = element("div", { class: "notice-buttons" }, ...buttons);
  const bar = element("div", { id, class: "notice-bar", role: "status" }, message, row);
  stack.append(bar);
  showStack();
  return { bar, message, buttons: row };
}

/** Shows the notices without moving them in the page: that would take the focus from whoever has the tools in hand. */
function showStack(): void {
  if (!stack.isConnected) document.body.append(stack);
}

/** A sentence that needs no answer, and goes by itself once it could be read. Its buttons may tell more. */
export function showNotice(text: string, ...buttons: readonly HTMLElement[]): void {
  document.getElementById("velmora-notice")?.remove();
  const close = element(
    "button",
    { type: "button", class: "close-button", title: "Close", "aria-label": "Close" },
    "×",
  );
  const notice = openNoticeBar("velmora-notice", [...buttons, close]);
  if (!notice) return;
  notice.message.textContent = text;
  let unreadMs = Math.max(SHORT_NOTICE_MS, text.length * MS_PER_LETTER);
  const looking = setInterval(() => {
    if (isInSight(notice.bar)) unreadMs -= LOOK_MS;
    if (unreadMs <= 0) notice.bar.remove();
    if (!notice.bar.isConnected) clearInterval(looking);
  }, LOOK_MS);
  close.addEventListener("click", () => notice.bar.remove());
}

/** Whether a notice can be read: not while somebody is at a drawing program, nor beneath a dialog. */
function isInSight(bar: HTMLElement): boolean {
  if (document.hidden) return false;
  const { left, top, width, height } = bar.getBoundingClientRect();
  return bar.contains(document.elementFromPoint(left + width / 2, top + height / 2));
}

export function isNoticeShown(text: string): boolean {
  return document.querySelector("#velmora-notice .notice-message")?.textContent === text;
}

/** Takes a notice back once nobody needs it any more. */
export function endNotice(text: string): void {
  if (isNoticeShown(text)) document.getElementById("velmora-notice")?.remove();
}
