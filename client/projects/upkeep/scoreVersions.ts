import { askServer, Refusal, reasonOf } from "../../core/askServer.ts";
import { publish } from "../../core/pageGlobals.ts";
import { project } from "../../state/project.ts";
import { askFirst } from "../../ui/askFirst.ts";
import { button, fieldRow, messageLine, openDialogCard, type Tone } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";
import { type ScoreVersion, versionRows } from "./versionRows.ts";
import { versionTime } from "./versionTime.ts";

/** Earlier states of the open score: look at one, go back to one, keep the present one under a name. */
export async function openScoreVersionsDialog(): Promise<void> {
  const name = project.currentProject;
  if (!name) {
    askFirst("Open a project first.", { OK() {} });
    return;
  }
  const route = `/api/versions/${encodeURIComponent(name)}`;
  const folder = `/scores/${encodeURIComponent(name)}/versions/`;
  const label = element("input", {
    id: "ver-label",
    class: "field",
    type: "text",
    placeholder: "name this version (e.g. dress-rehearsal)",
  });
  const list = element("div", { id: "ver-list", class: "version-list" });
  const { line, say } = messageLine("ver-msg");
  const dialog = openDialogCard(
    "velmora-versions-dialog",
    `Score versions — ${name}`,
    fieldRow(
      {},
      label,
      button("Save version", () => void save(), { type: "submit", id: "ver-save" }),
    ),
    list,
    line,
    element(
      "div",
      { class: "dialog-footer" },
      element(
        "span",
        { class: "vlm-dialog-hint" },
        "Versions are SVG files in the project's versions/ folder.",
      ),
      button("Close", () => dialog.close(), { id: "ver-close" }),
    ),
  );
  await fillList();

  async function fillList(): Promise<void> {
    try {
      const { versions } = await askServer<{ versions: readonly ScoreVersion[] }>(route);
      if (versions.length) list.replaceChildren(...versionRows(versions, folder, askToRestore));
      else note("No versions yet — they appear automatically as you edit the score.");
    } catch (error) {
      note(
        error instanceof Refusal ? reasonOf(error) : "Could not load versions (server too old? restart it).",
        "bad",
      );
    }
  }

  function note(text: string, tone: Tone = "plain"): void {
    list.replaceChildren(element("div", { class: "dialog-message", "data-tone": tone }, text));
  }

  function askToRestore({ ts, label, file }: ScoreVersion): void {
    const when = versionTime(ts, Date.now()) + (label ? ` (${label})` : "");
    askFirst(`Restore the score from ${when}?\nThe current state is saved as a version first.`, {
      Cancel() {},
      Restore: () => void restore(file),
    });
  }

  async function restore(file: string): Promise<void> {
    try {
      await askServer(`${route}/restore`, { file });
      location.reload();
    } catch (error) {
      say(`✗ ${reasonOf(error)}`, "bad");
    }
  }

  async function save(): Promise<void> {
    try {
      await askServer(`${route}/snapshot`, { label: label.value.trim() || "manual" });
      say("✓ Version saved", "good");
      label.value = "";
      await fillList();
    } catch (error) {
      say(`✗ ${reasonOf(error)}`, "bad");
    }
  }
}

publish({ openScoreVersionsDialog });
