import { askServer, Refusal, reasonOf } from "../../core/askServer.ts";
import { publish } from "../../core/pageGlobals.ts";
import { project } from "../../state/project.ts";
import { askFirst } from "../../ui/askFirst.ts";
import { button, fieldRow, messageLine, openDialogCard, type Tone } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";
import { foldVersions } from "./foldVersions.ts";
import { tellVersionsApart } from "./tellVersionsApart.ts";
import type { VersionPair } from "./versionsThread.ts";
import { versionTime } from "./versionTime.ts";

interface ScoreVersion {
  /** Name in the project's `versions/` folder. */
  readonly file: string;
  /** Milliseconds since the epoch. */
  readonly ts: number;
  readonly label?: string;
  /** Bytes. */
  readonly size: number;
}

/** Earlier states of the open score: look at one, go back to one, keep the present one under a name. */
export async function openScoreVersionsDialog(): Promise<void> {
  const name = project.currentProject;
  if (!name) {
    askFirst("Open a project first.", { OK() {} });
    return;
  }
  const route = `/api/versions/${encodeURIComponent(name)}`;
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
      if (versions.length) showVersions(versions);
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

  function showVersions(versions: readonly ScoreVersion[]): void {
    const news = new Map<Element, VersionPair>();
    const before = new Map(versions.map((version, index) => [version, versions[index + 1]]));
    const row = (version: ScoreVersion) => versionRow(version, before.get(version), news);
    list.replaceChildren(
      ...foldVersions(versions).flatMap(([newest, ...others]) => [
        row(newest!),
        ...(others.length > 0 ? [fold(others, others.map(row))] : []),
      ]),
    );
    tellVersionsApart(news);
  }

  function fold(versions: readonly ScoreVersion[], rows: readonly HTMLElement[]): HTMLElement {
    const since = versionTime(versions.at(-1)!.ts, Date.now());
    const summary = element("summary", {}, `${rows.length} more, back to ${since}`);
    return element("details", { class: "version-fold" }, summary, ...rows);
  }

  function versionRow(
    version: ScoreVersion,
    before: ScoreVersion | undefined,
    news: Map<Element, VersionPair>,
  ): HTMLElement {
    const addressOf = ({ file }: ScoreVersion) =>
      `/scores/${encodeURIComponent(name!)}/versions/${encodeURIComponent(file)}`;
    const change = element("span", { class: "version-change" }, before ? "…" : "the first");
    if (before) news.set(change, { before: addressOf(before), version: addressOf(version) });
    return element(
      "div",
      { class: "version-row" },
      element("span", { class: "version-time" }, versionTime(version.ts, Date.now())),
      element(
        "span",
        { class: "version-what" },
        ...(version.label ? [element("span", { class: "version-label" }, `· ${version.label}`)] : []),
        change,
      ),
      element("span", { class: "version-size" }, `${Math.round(version.size / 1024)} KB`),
      element("a", { href: addressOf(version), target: "_blank", rel: "noopener" }, "view"),
      button("Restore", () => askToRestore(version), { class: "button button--small" }),
    );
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
