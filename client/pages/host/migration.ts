/*
 * Keeps one section in step with the projects the server says can be moved, and moves them on a
 * click. checkMigration fills the list and shows or hides the section; the click handler calls it
 * again after a move, so that the list holds what is left. It obeys the `allowed` flag, which
 * forbidMigration turns off and nothing turns on again.
 */
import { askRoute, attempt, order } from "./askRoute.ts";
import { messageLine } from "./message.ts";

interface Migration {
  readonly moved: readonly string[];
  readonly skipped: readonly { readonly name: string; readonly reason: string }[];
}

const section = document.getElementById("migrate-section")!;
let allowed = true;

/** Offers to move the projects that lie in the program's own folder, where its next version would lose them. */
export async function checkMigration(): Promise<void> {
  if (!allowed) return;
  const answer = await askRoute<{ projects: { name: string; collides: boolean }[] }>(
    "/api/migratable-projects",
  ).catch(() => undefined);
  // A failed request leaves the section as it was.
  if (!answer) return;
  const pending = (answer.projects ?? []).filter(({ collides }) => collides !== true);
  document.getElementById("migrate-list")!.textContent = pending.map(({ name }) => name).join(", ");
  // A guest may have turned out to be one while the server answered.
  section.classList.toggle("hidden", !allowed || pending.length === 0);
}

export function forbidMigration(): void {
  allowed = false;
  section.classList.add("hidden");
}

export function wireMigration(): void {
  const say = messageLine("migrate-msg");
  document.getElementById("migrate")!.addEventListener("click", () =>
    attempt(say, async () => {
      say("Moving…");
      const { moved, skipped = [] } = await order<Migration>("/api/migrate-projects", {});
      if (!moved) throw new Error("the server moved nothing");
      const left = skipped.map(({ name, reason }) => `${name}: ${reason}`).join("; ");
      // With nothing skipped `left` is empty and adds nothing: “✓ Moved 2 project(s)”.
      const report = `✓ Moved ${moved.length} project(s)${left && ` — ${left}`}`;
      say(report, "success");
      await checkMigration();
      // The check just made may have hidden this section, so the report is then repeated in the
      // settings line.
      if (section.classList.contains("hidden")) messageLine("settings-msg")(report, "success");
    }),
  );
}
