/*
 * Shows the branch and commit of the installation, and has the server pull on a click. The section
 * is revealed only when the check finds git. A pull changes the label at once, though the running
 * server needs a restart to use what came.
 */
import { attempt, lookUp, order } from "./askRoute.ts";
import { messageLine } from "./message.ts";

interface Update {
  readonly changed: boolean;
  readonly before: string;
  readonly after: string;
}

/** Offers the newest version, where the program was installed with git. */
export function offerUpdates(): void {
  const status = document.getElementById("update-status")!;
  const say = messageLine("update-msg");
  document.getElementById("update-btn")!.addEventListener("click", () =>
    attempt(say, async () => {
      say("Pulling…");
      const { changed, before, after } = await order<Update>("/api/update");
      say(
        changed
          ? `✓ Updated ${before} → ${after} — restart the server to apply.`
          : `✓ Already up to date (${after}).`,
        "success",
      );
      // The answer names no branch, so the label keeps only the commit.
      status.textContent = `@ ${after}`;
    }),
  );
  void lookUp<{ git: boolean; branch: string; commit: string }>("/api/update-check", (found) => {
    if (!found.git) return;
    status.textContent = `${found.branch} @ ${found.commit}`;
    document.getElementById("update-section")!.classList.remove("hidden");
  });
}
