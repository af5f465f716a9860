import { nextFrames } from "../../core/waitForFrames.ts";
import { getPagesBase } from "../../files/pageFiles.ts";
import { releaseCues, takeUpCues } from "../../score/cueKeeper.ts";
import { keepReferencesApart } from "../../score/drawing/ownIds.ts";
import { prepareDrawing } from "../../score/drawing/prepareDrawing.ts";
import { noteSource } from "../../score/drawingSource.ts";
import { expandDrawing } from "../../score/macros/expandDrawing.ts";
import { parseScore } from "../../score/parseScore.ts";
import { cueState } from "../../state/cueState.ts";
import { geometry } from "../../state/geometry.ts";

/** Puts a page's drawing into the overlay, in place of the one before. Throws when the file holds none. */
export function mountPage(text: string, page: string, content: HTMLElement): SVGSVGElement {
  const parsed = parseScore(text);
  const file = `pages/${page}.svg`;
  noteSource(parsed, { file, text });
  void prepareDrawing(parsed, getPagesBase());
  const drawing = document.adoptNode(parsed);
  releasePageCues();
  drawing.id = "pageSVG";
  drawing.classList.add("velmora-page");
  content.replaceChildren();
  keepReferencesApart(drawing);
  content.append(drawing);
  content.dataset.velmoraPageFile = file;
  content.style.display = "";
  geometry.isPageOverlay = true;
  document.getElementById("singlePage-container")?.classList.remove("hidden");
  return drawing;
}

/** Brings a mounted page's blocks and cues to life, for as long as the page is there. */
export async function wakePage(drawing: SVGSVGElement): Promise<void> {
  // It has its size only once it has been laid out.
  await nextFrames(1);
  if (drawing.isConnected) await expandDrawing(drawing);
  if (drawing.isConnected) await takeUpCues(drawing);
  awake.add(drawing);
}

const awake = new WeakSet<Element>();

/** False for what stands on a page whose cues have yet to be read: that begins anew with them. */
export function isAwake(element: Element): boolean {
  const page = element.closest("#pageSVG");
  return page === null || awake.has(page);
}

/** Ends what the page on screen has begun and forgets its cues. Answers how many the playhead knew. */
export function releasePageCues(): number {
  const before = cueState.cues.length;
  for (const element of document.querySelectorAll("#singlePage-content [data-velmora]")) {
    try {
      releaseCues(element);
    } catch (error) {
      console.warn("[Page] A cue could not be released:", error);
    }
  }
  const released = before - cueState.cues.length;
  if (released > 0) console.log(`[Page] Released ${released} cues`);
  return released;
}
