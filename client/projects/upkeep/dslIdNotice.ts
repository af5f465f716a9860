import { askServer, reasonOf } from "../../core/askServer.ts";
import { publish } from "../../core/pageGlobals.ts";
import { isOnServerMachine } from "../../core/serverMachine.ts";
import { tabStorage } from "../../core/storage.ts";
import { mayHold } from "../../files/projectContents.ts";
import { CUE_PREFIX_RE } from "../../parser/kinds/cueWords.ts";
import { keepPlacesFor } from "../../score/dragging.ts";
import { sourceOf } from "../../score/drawingSource.ts";
import { scoreDrawing } from "../../state/geometry.ts";
import { drawingScope, project, projectPath } from "../../state/project.ts";
import { onProject } from "../../state/projectLife.ts";
import { giveWayToMusic } from "../../transport/giveWayToMusic.ts";
import { button } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";
import { openNoticeBar } from "../../ui/noticeBar.ts";
import { isDemo } from "../choose/projectListing.ts";
import { openProject } from "../open/openProject.ts";

const RELOAD_DELAY_MS = 1400;
/** The offer comes when the page has settled. */
const NOTICE_DELAY_MS = 2000;

interface NormalizeAnswer {
  readonly changed: number;
  readonly renames?: readonly { readonly from: string; readonly to: string }[];
  readonly skipped?: readonly string[];
}

/** Offers to tidy a score whose cues still stand in the ids of its file, where drawing programs made them easy to type. */
export async function checkDslIdNormalization(name: string): Promise<void> {
  const dismissedKey = `velmoraDslNormalizeDismissed:${name}`;
  if (!name || isDemo(name) || tabStorage.get(dismissedKey) || !mayHold("score.svg")) return;
  const drawing = drawingScope();
  const isOpen = () => drawing === drawingScope();
  const count = countCueIds(await readScoreFile());
  if (count === 0 || !(await isOnServerMachine()) || !isOpen()) return;

  const later = button(
    "Not now",
    () => {
      tabStorage.set(dismissedKey, "1");
      notice?.bar.remove();
    },
    { id: "velmora-dslnorm-later" },
  );
  const now = button("Normalize", () => void normalize(), {
    id: "velmora-dslnorm-now",
    class: "button button--primary",
  });
  const notice = openNoticeBar("velmora-dsl-normalize-notice", [later, now]);
  if (notice) {
    drawing?.add(() => notice.bar.remove());
    giveWayToMusic(notice.bar);
  }
  notice?.message.append(
    element("strong", {}, `${cues(count)} ${count === 1 ? "keeps" : "keep"} DSL in the SVG id attribute`),
    " (handy in Inkscape, but not valid SVG). Normalizing moves the DSL to ",
    element("code", {}, "data-velmora"),
    " and gives each element a plain id (its uid). Cues behave identically. If the score is open in Inkscape, File\u00a0→\u00a0Revert there afterwards.",
  );

  async function normalize(): Promise<void> {
    now.disabled = true;
    now.textContent = "Normalizing…";
    try {
      const answer = await askServer<NormalizeAnswer>(
        `/api/project/${encodeURIComponent(name)}/normalize-dsl-ids`,
        {},
      );
      keepPlacesFor(answer.renames ?? []);
      const skipped = answer.skipped?.length
        ? ` (${answer.skipped.length} skipped: already had data-velmora)`
        : "";
      notice?.message.replaceChildren(
        `✓ Normalized ${cues(answer.changed)} — a version snapshot was saved first${skipped}. Reloading…`,
      );
      now.remove();
      setTimeout(() => {
        notice?.bar.remove();
        if (isOpen()) void openProject(name);
      }, RELOAD_DELAY_MS);
    } catch (error) {
      console.error("[DSLNormalize] failed:", error);
      now.disabled = false;
      now.textContent = "Normalize";
      notice?.message.querySelector(".notice-error")?.remove();
      notice?.message.append(
        element(
          "div",
          { class: "notice-error" },
          `error: ${reasonOf(error, "server error")} — restart the server if it predates this feature`,
        ),
      );
    }
  }
}

/**
 * Counts what the server would change, so it reads the file's text: in the mounted drawing the cue scan has
 * already copied the ids' cues into attributes.
 */
function countCueIds(svgText: string): number {
  // Most scores have none, and reading a large one again would hold up the page.
  if (!/\sid\s*=\s*["'][\w:]+\s*\(/.test(svgText)) return 0;
  const drawing = new DOMParser().parseFromString(svgText, "image/svg+xml");
  return [...drawing.querySelectorAll("[id]:not([data-velmora])")].filter(({ id }) => CUE_PREFIX_RE.test(id))
    .length;
}

onProject("playable", (scope) => {
  const timer = setTimeout(() => void checkDslIdNormalization(project.currentProject ?? ""), NOTICE_DELAY_MS);
  scope.add(() => clearTimeout(timer));
});
publish({ checkDslIdNormalization });

/** Empty for a project of pages alone, and when the server is silent: the notice can wait. */
async function readScoreFile(): Promise<string> {
  const shown = sourceOf(scoreDrawing());
  if (shown?.file === "score.svg") return shown.text;
  try {
    const answer = await fetch(`${projectPath("")}score.svg`);
    return answer.ok ? await answer.text() : "";
  } catch {
    return "";
  }
}

const cues = (count: number): string => `${count} ${count === 1 ? "cue" : "cues"}`;
