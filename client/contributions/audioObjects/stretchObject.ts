/*
 * Turns the drag of an object's edge, or of its line's end, into new fields for that object. A
 * table holds one pure function per edge; each move runs it for a preview on the drawing alone,
 * and letting go runs it once more on the listed object and writes the result. The last place of
 * the pointer is what the two steps share.
 */
import type { DragGesture } from "../../ui/drag.ts";
import { handyUnit } from "../handyUnit.ts";
import { readScoreGrid } from "../scorePoints.ts";
import { type AudioObject, audioObjects } from "./audioObjects.ts";
import { moveExtentEnd, moveExtentStart } from "./drawExtent.ts";
import { dressObject, type Edge, placeObject, resizeObject } from "./drawnObject.ts";
import { type LiveObject, liveObject } from "./drawObjects.ts";
import { displayModeOf, extentOf, type Size, sizeOf } from "./objectShape.ts";
import { toGrid } from "./toGrid.ts";

/** Handy units */
const NARROWEST = 40;
const LOWEST = 20;
/** A line reaches at least this much beyond its object. */
const SHORTEST_LINE = 20;

/** What a hand at an edge makes of an object. The pointer's place counts from the object's upper left corner. */
type Stretch = (object: AudioObject, x: number, y: number) => Partial<AudioObject>;

const STRETCHES: Readonly<Record<Edge | "end", Stretch>> = {
  right(object, x) {
    const width = Math.max(NARROWEST * handyUnit(), toGrid(x));
    const { waveform, placement } = object;
    // Without a line beside the waveform, the right edge sets the extent itself. With one, the
    // extent stays and the waveform takes more or less of it.
    if (displayModeOf(object) !== "waveform-line") return { placement: { ...placement, extent: width } };
    // The line keeps its shortest length: with an extent of 100 handy units, a pull to 120 stops
    // the waveform at 80.
    const waveformWidth = Math.min(width, extentOf(object) - SHORTEST_LINE * handyUnit());
    return { waveform: { ...waveform, waveformWidth } };
  },
  bottom: ({ waveform }, _, y) => ({
    waveform: { ...waveform, height: Math.max(LOWEST * handyUnit(), toGrid(y)) },
  }),
  top(object, _, y) {
    const { waveform, placement } = object;
    const { height } = sizeOf(object);
    // The upper edge moves and the lower one stays, so what y gains the height loses. At a height
    // of 60, a pull down to 50 is held at 40 and leaves 20; a pull up to -10 makes it 70.
    const by = Math.min(toGrid(y), height - LOWEST * handyUnit());
    return {
      placement: { ...placement, y: placement.y + by },
      waveform: { ...waveform, height: height - by },
    };
  },
  end(object, x) {
    const isBesideWaveform = displayModeOf(object) === "waveform-line";
    // Beside a waveform 80 wide the end cannot come nearer than 100, since the extent counts from
    // the object's left side and includes the waveform.
    const shortest = SHORTEST_LINE * handyUnit() + (isBesideWaveform ? sizeOf(object).width : 0);
    return { placement: { ...object.placement, extent: Math.max(shortest, toGrid(x)) } };
  },
};

/** A hand has taken an edge of an object, or the end of its line. */
export function stretchObject(id: string, edge: Edge | "end"): DragGesture {
  const stretch = STRETCHES[edge];
  const letGo = audioObjects.hold([id]);
  let place: readonly [x: number, y: number] | null = null;
  return {
    move(pointer) {
      // Looked up each time: the score may scroll on under the hand.
      const at = readScoreGrid()?.worldAt(pointer);
      const shown = liveObject(id);
      if (!at || !shown) return;
      const { x, y } = shown.object.placement;
      place = [at.x - x, at.y - y];
      // Reckoned from the object as it was drawn, not from the preview before, so that moves do
      // not add up.
      preview(shown, { ...shown.object, ...stretch(shown.object, ...place) });
    },
    end(isCancelled) {
      letGo();
      const object = audioObjects.get(id);
      const shown = liveObject(id);
      if (isCancelled && shown) dressObject(shown, shown.object);
      // Without a single move there is no place, and a mere press on an edge changes nothing.
      if (isCancelled || !object || !place) return;
      // The list may have changed the object during the drag, so the fields come from its present
      // state.
      const fields = stretch(object, ...place);
      audioObjects.batch(() => audioObjects.change(id, fields));
    },
  };
}

function preview(shown: LiveObject, object: AudioObject): void {
  const size: Size = sizeOf(object);
  placeObject(shown, object.placement);
  resizeObject(shown, size);
  moveExtentEnd(shown.holder, extentOf(object));
  if (displayModeOf(object) === "waveform-line") moveExtentStart(shown.holder, size.width);
}
