import { plainId } from "../../../parser/speltNames.ts";
import { isRendered } from "../../../score/isRendered.ts";
import { pathTable } from "../../../score/pathTable.ts";
import { screenMatrix } from "../../../score/svgCoords.ts";
import type { PointerPlace } from "../../../ui/drag.ts";
import { catchUp, nameElements } from "../saving/saveCue.ts";
import { awaitPress } from "../scoreTool.ts";
import { shownDrawing } from "../shownDrawing.ts";
import { elementsAt } from "./elementsAt.ts";
import { writtenElementOf } from "./writtenElements.ts";

/** Screen pixels that a finger may miss a line by. */
const REACH = 24;

/**
 * Lets a press on the score say which element is meant. Answers its id, which it is given if it has none; null when
 * there is nothing. Called off, it never answers.
 */
export async function pickElement(
  hint: string,
  { isLine = false, except }: { readonly isLine?: boolean | undefined; readonly except: Element | null },
): Promise<string | null> {
  const place = await new Promise<PointerPlace>((resolve) => awaitPress(hint, resolve));
  const drawing = shownDrawing();
  const found = drawing && (isLine ? lineAt(place, drawing, except) : shapeAt(place, drawing, except));
  const written = found && writtenElementOf(found, drawing);
  if (!written) return null;
  if (written.isAmbiguous)
    throw new Error(
      `Several shapes are called “${plainId(written.id)}”. Give this one a name of its own in your drawing program.`,
    );
  await nameElements(drawing, [written]);
  if (written.isNameless) await catchUp(drawing);
  return written.id;
}

function shapeAt(place: PointerPlace, drawing: Element, except: Element | null): Element | undefined {
  return elementsAt(place, drawing).find((element) => element !== except);
}

/** The one whose outline runs closest by: lines are thin, and may be invisible. */
function lineAt(place: PointerPlace, drawing: Element, except: Element | null): Element | undefined {
  const { clientX: x, clientY: y } = place;
  const near = [...drawing.querySelectorAll("path, line, polyline, polygon, circle, ellipse, rect")].flatMap(
    (element) => {
      const { left, right, top, bottom } = element.getBoundingClientRect();
      const isNear = x >= left - REACH && x <= right + REACH && y >= top - REACH && y <= bottom + REACH;
      if (!isNear || element === except || !(element instanceof SVGGeometryElement)) return [];
      const matrix = isRendered(element) && writtenElementOf(element, drawing) ? screenMatrix(element) : null;
      if (!matrix) return [];
      const own = new DOMPoint(x, y).matrixTransform(matrix.inverse());
      const table = pathTable(element);
      const { x: pathX, y: pathY } = table.at(table.nearest(own.x, own.y));
      const closest = new DOMPoint(pathX, pathY).matrixTransform(matrix);
      const distance = Math.hypot(closest.x - x, closest.y - y);
      return distance <= REACH ? [{ element, distance }] : [];
    },
  );
  return near.sort((one, other) => one.distance - other.distance)[0]?.element;
}
