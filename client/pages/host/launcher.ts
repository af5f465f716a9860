/*
 * Has the server add a menu entry when the button is clicked, and shows the section only where the
 * status answer says that this is supported and not done yet.
 */
import { attempt, lookUp, order } from "./askRoute.ts";
import { messageLine } from "./message.ts";

const LEAVE_AFTER_MS = 4000;

/** Offers an entry in the desktop's application menu, where there is none yet. */
export function offerLauncher(): void {
  const section = document.getElementById("launcher-section")!;
  const say = messageLine("launcher-msg");
  document.getElementById("launcher-btn")!.addEventListener("click", () =>
    attempt(say, async () => {
      say("Installing…");
      await order("/api/install-launcher");
      say("✓ Installed — find “Velmora” in your application menu.", "success");
      setTimeout(() => section.classList.add("hidden"), LEAVE_AFTER_MS);
    }),
  );
  // An answer without `supported` hides the section; a missing `installed` counts as not
  // installed.
  void lookUp<{ supported: boolean; installed: boolean }>("/api/launcher-status", (status) =>
    section.classList.toggle("hidden", !status.supported || status.installed === true),
  );
}
