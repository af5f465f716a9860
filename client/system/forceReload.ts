import type { Message } from "../../common/messages.ts";
import { onMessage } from "../core/room.ts";

/** Time for the message to reach every page, so that all of them reload together. */
const RELOAD_DELAY_MS = 250;

/** The host has every page fetched anew, past any copy that a browser holds. */
function reloadAfresh({ reason = "(no reason given)" }: Message<"force_reload">): void {
  console.log(`[socket] force_reload received from server — reason: ${reason}`);
  const address = new URL(location.href);
  address.searchParams.set("_r", Date.now().toString(36));
  setTimeout(() => location.replace(address), RELOAD_DELAY_MS);
}

onMessage("force_reload", reloadAfresh);
