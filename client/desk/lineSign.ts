import { onLine, watchLine } from "../core/lostLine.ts";
import { isConnected } from "../core/room.ts";
import { element } from "../ui/element.ts";

/** Long enough to be read by somebody who plays. */
const GOOD_NEWS_MS = 2500;

/** Says over everything, also over a locked screen, that the others are out of reach, and that they are back. */
export function initLineSign(): void {
  const sign = element("div", { id: "line-sign", role: "status", hidden: true });
  document.body.append(sign);
  let hiding: ReturnType<typeof setTimeout> | undefined;
  onLine((isLost) => {
    clearTimeout(hiding);
    // Whoever leaves the room meanwhile has no use for the news.
    sign.hidden = !isLost && !isConnected();
    sign.classList.toggle("is-lost", isLost);
    sign.textContent = isLost ? "Connection lost" : "Connected again";
    if (!isLost) hiding = setTimeout(() => (sign.hidden = true), GOOD_NEWS_MS);
  });
  watchLine();
}
