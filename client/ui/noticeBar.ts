import { element } from "./element.ts";

const SHORT_NOTICE_MS = 6000;
/** What it takes to read a long one, with a look at what it speaks of. */
const MS_PER_LETTER = 80;

export interface NoticeBar {
  readonly bar: HTMLElement;
  readonly message: HTMLElement;
  readonly buttons: HTMLElement;
}

/** Several notices stand one above the other. */
const stack = element("div", { id: "notices" });

/** A bar at the foot of the page, above everything, that asks for a decision; null when it is there already. */
export function openNoticeBar(id: string, buttons: readonly HTMLElement[]): NoticeBar | null {
  if (document.getElementById(id)) return null;
  const message = element("div", { class: "notice-message" });
  const row = element("div", { class: "notice-buttons" }, ...buttons);
  const bar = element("div", { id, class: "notice-bar", role: "status" }, message, row);
  stack.append(bar);
  document.body.append(stack);
  return { bar, message, buttons: row };
}

/** A sentence that needs no answer and goes by itself. */
export function showNotice(text: string): void {
  document.getElementById("velmora-notice")?.remove();
  const close = element(
    "button",
    { type: "button", class: "close-button", title: "Close", "aria-label": "Close" },
    "×",
  );
  const notice = openNoticeBar("velmora-notice", [close]);
  if (!notice) return;
  notice.message.textContent = text;
  close.addEventListener("click", () => notice.bar.remove());
  const leave = () =>
    setTimeout(() => notice.bar.remove(), Math.max(SHORT_NOTICE_MS, text.length * MS_PER_LETTER));
  // Whoever is at a drawing program sees it on coming back.
  if (document.hidden) document.addEventListener("visibilitychange", leave, { once: true });
  else leave();
}

/** Takes such a sentence back that nobody needs any more. */
export function endNotice(text: string): void {
  const bar = document.getElementById("velmora-notice");
  if (bar?.querySelector(".notice-message")?.textContent === text) bar.remove();
}
