import { screenMatrix } from "../score/svgCoords.ts";
import { unitsPerDrawingUnit } from "../score/worldCoords.ts";
import { geometry, getMeasuredScore, onRescaled, scoreDrawing } from "../state/geometry.ts";
import { onProject } from "../state/projectLife.ts";
import type { PointerPlace } from "../ui/drag.ts";
import { svgElement } from "../ui/svgElement.ts";
import type { Point } from "./scorePoints.ts";
import { onScaled, onScaleRests, scoreScale } from "./scoreScale.ts";

/** Lies over the score, moves and scales with it, and counts in the units of its drawing. */
export interface ScoreSheet {
  readonly sheet: SVGSVGElement;
  /** Where the sheet lies now; null while no score is shown. */
  read(): SheetPlace | null;
}

export interface SheetPlace {
  /** Units of the drawing for one px of the window. */
  readonly unitsPerPx: number;
  /** Where a place in the window is on the sheet. */
  at(place: PointerPlace): Point;
}

/** A score that has been saved anew gets the sheet back, with all that is on it. */
export function layScoreSheet(id: string): ScoreSheet {
  const sheet = svgElement("svg", { id, class: "score-sheet", preserveAspectRatio: "none" });
  let laidScale = 1;
  const layOut = () => {
    laidScale = scoreScale();
    const { width, height } = sheet.viewBox.baseVal;
    const px = laidScale * unitsPerDrawingUnit(scoreDrawing());
    Object.assign(sheet.style, { width: `${width * px}px`, height: `${height * px}px`, scale: "" });
  };
  const layOutOutdated = () => {
    if (sheet.isConnected && laidScale !== scoreScale()) layOut();
  };
  const layOver = () => {
    const drawing = scoreDrawing();
    if (!drawing) return;
    const { x, y, width, height } = drawing.viewBox.baseVal;
    // What lies here keeps its places in the drawing by which the room goes, be that still to come.
    const start = getMeasuredScore().drawn?.start;
    const corner = geometry.scrollMode === "vertical" ? [x, start ?? y] : [start ?? x, y];
    sheet.setAttribute("viewBox", [...corner, width, height].join(" "));
    drawing.parentElement?.append(sheet);
    layOut();
  };
  onProject("drawn", layOver);
  onRescaled(() => sheet.isConnected && layOver());
  onScaled(() => {
    sheet.style.scale = String(scoreScale() / laidScale);
  });
  onScaleRests(layOutOutdated);
  return {
    sheet,
    read() {
      layOutOutdated();
      const toScreen = screenMatrix(sheet);
      if (!toScreen?.a) return null;
      const toSheet = toScreen.inverse();
      return {
        unitsPerPx: toSheet.a,
        at({ clientX, clientY }) {
          const { x, y } = new DOMPoint(clientX, clientY).matrixTransform(toSheet);
          return { x, y };
        },
      };
    },
  };
}
