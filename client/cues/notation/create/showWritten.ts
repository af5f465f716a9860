import { onScanned } from "../../../engine/scanHooks.ts";
import { sourceOf } from "../../../score/drawingSource.ts";
import { setAttributes, svgElement } from "../../../ui/svgElement.ts";
import { notationOf, removeNotation } from "../hosts.ts";
import { settleNotes } from "../playheadPass.ts";
import { renderNotationSystemCue } from "../renderNotation.ts";
import { editsOf, savedEdits, writtenSystem } from "../savedEdits.ts";

/** Marks the empty element that a written notation is drawn at; its value is the notation's uid. */
const HOST = "data-written-notation";

/** Draws a notation into each open drawing that it was written on, moves it there, or takes it away. */
export function showWritten(uid: string): void {
  for (const drawing of document.querySelectorAll("svg")) if (sourceOf(drawing)) showIn(drawing, uid);
}

function showIn(drawing: SVGSVGElement, uid: string): void {
  const { written } = editsOf(uid);
  const known = drawing.querySelector(`:scope > [${HOST}="${CSS.escape(uid)}"]`);
  if (written?.drawing !== sourceOf(drawing)?.file) {
    if (known) removeNotation(known);
    known?.remove();
    return;
  }
  if (!written) return;
  const host = known ?? drawing.appendChild(svgElement("rect", { [HOST]: uid, fill: "none" }));
  setAttributes(host, { x: written.x, y: written.y, width: 0, height: 0 });
  renderNotationSystemCue(host, { ...writtenSystem(written), uid });
  const notation = notationOf(host);
  if (notation) settleNotes(notation);
}

onScanned((root) => {
  if (!(root instanceof SVGSVGElement) || !sourceOf(root)) return;
  for (const uid of Object.keys(savedEdits._notationPositions ?? {})) showIn(root, uid);
});
