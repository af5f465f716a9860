import { project } from "../../state/project.ts";
import type { PointerGesture } from "../../ui/drag.ts";
import { annotations, type Stroke } from "../annotations.ts";
import { ulidLike } from "../lists/ownAuthor.ts";
import type { Point } from "../scorePoints.ts";
import { drawStroke, eraseStroke, readInk } from "./drawnStrokes.ts";
import { getStrokeColor, getStrokeWidth, isShareDrawing } from "./pen.ts";
import { buildPathD } from "./strokePath.ts";
import { currentGroup } from "./tools.ts";

/** A place nearer to the last one, in units of the drawing, says nothing new. */
const SIMPLIFY_TOLERANCE = 0.8;
/** Where the screen shows a unit large, as in a score of millimetres, the line stays under the pen all the same. */
const MOST_PX = 2;
/** A minute of ink. A longer line is kept in parts: the server takes no item of any size. */
const MOST_POINTS = 10_000;
/** Of pointers that feel none. */
const DEFAULT_PRESSURE = 0.5;

interface OpenStroke {
  readonly isPen: boolean;
  drop(): void;
}

/** Each pointer draws a stroke of its own. */
const open = new Set<OpenStroke>();

/** Draws a stroke from its press on. It is kept when the pointer is let go, or taken away by the system. */
export function openStroke(press: PointerEvent): PointerGesture | null {
  const { pointerType } = press;
  const isPen = pointerType === "pen";
  // A hand that holds a pen rests on the screen, before the pen or after it.
  if (pointerType === "touch" && [...open].some((other) => other.isPen)) return null;
  const start = readInk()?.at(press);
  if (!start) return null;
  if (isPen) for (const other of open) other.drop();

  const id = ulidLike();
  const points = [pointOf(press, start)];
  const stroke = {
    points,
    color: getStrokeColor(),
    width: getStrokeWidth(),
    opacity: 1,
    groupId: currentGroup(),
  };
  const scope = isShareDrawing() ? "shared" : "local";
  const { currentProject } = project;
  const path = drawStroke(id, stroke);
  path.classList.add("vlm-drawing-active");
  const self: OpenStroke = {
    isPen,
    drop() {
      eraseStroke(id);
      open.delete(self);
    },
  };
  open.add(self);

  return {
    move(pointer) {
      const ink = open.has(self) ? readInk() : null;
      if (!ink) return;
      const tolerance = Math.min(SIMPLIFY_TOLERANCE, MOST_PX * ink.unitsPerPx);
      for (const sample of samplesOf(pointer)) {
        const place = ink.at(sample);
        if (distance(place, points.at(-1)!) >= tolerance) points.push(pointOf(sample, place));
      }
      path.setAttribute("d", buildPathD(points));
    },
    end() {
      if (!open.delete(self)) return;
      // The score under the pen may have given way to another project's.
      if (points.length < 2 || project.currentProject !== currentProject) return eraseStroke(id);
      path.classList.remove("vlm-drawing-active");
      const now = Date.now();
      const item: Stroke = {
        id,
        kind: "stroke",
        text: "",
        scope,
        createdAt: now,
        updatedAt: now,
        anchor: { mode: "scroll" },
        placement: { space: "score" },
        stroke,
      };
      annotations.batch(() => {
        for (let from = 0; from < points.length - 1; from += MOST_POINTS) {
          const part = points.slice(from, from + MOST_POINTS + 1);
          annotations.put({ ...item, id: from ? ulidLike() : id, stroke: { ...stroke, points: part } });
        }
      });
    },
  };
}

/** Where a pointer has been since its last event: a pen says that more often than the screen draws. */
function samplesOf(pointer: PointerEvent): readonly PointerEvent[] {
  const samples = pointer.getCoalescedEvents?.() ?? [];
  return samples.length > 0 ? samples : [pointer];
}

function pointOf({ pressure }: PointerEvent, { x, y }: Point): Stroke["stroke"]["points"][number] {
  return { x, y, p: pressure || DEFAULT_PRESSURE };
}

function distance(one: Point, other: Point): number {
  return Math.hypot(one.x - other.x, one.y - other.y);
}
