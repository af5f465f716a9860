/*
 * Connects two number fields and three buttons with the chosen audio objects. Clicks and typed
 * numbers both end in arrange, which writes the new places as one batch. Whatever changes the
 * choice, the mode or the objects leads to show, which fills the fields and hides what does not
 * apply.
 */
import { isEditing, onEditMode } from "../editMode.ts";
import { onSelection } from "../selection.ts";
import { type AudioObject, audioObjects } from "./audioObjects.ts";
import { chosenObjects } from "./chosenObjects.ts";
import { sizeOf } from "./objectShape.ts";

/** In the top bar, while objects are chosen: where they lie, and what brings them in line. */

/** World units: what lies as near as this to its new place stays. */
const CLOSE = 0.5;

type Axis = "x" | "y";

/** Where each of the chosen objects goes on this axis. */
interface Arrangement {
  readonly axis: Axis;
  /**
   * With fewer objects chosen, a click does nothing.
   */
  readonly fewest: number;
  /**
   * Reckons once over all the objects and gives back a function for each one, so that places
   * already changed do not shift the goal for the rest.
   */
  place(objects: readonly AudioObject[]): (object: AudioObject) => number;
}

/**
 * The keys are the ids of the buttons.
 */
const ARRANGEMENTS: Readonly<Record<string, Arrangement>> = {
  "btn-align-top": {
    axis: "y",
    fewest: 2,
    place(objects) {
      const top = least(objects, "y");
      return () => top;
    },
  },
  "btn-align-mid": {
    axis: "y",
    fewest: 2,
    // Heights may differ, so the middles are brought together, not the tops. An object 100 high at
    // 0 and one 40 high at 60 have middles of 50 and 80; the mean of 65 gives tops of 15 and 45.
    place(objects) {
      const half = (object: AudioObject) => sizeOf(object).height / 2;
      const middles = objects.map((object) => object.placement.y + half(object));
      const mean = middles.reduce((sum, middle) => sum + middle, 0) / middles.length;
      return (object) => mean - half(object);
    },
  },
  "btn-dist-x": {
    axis: "x",
    fewest: 3,
    // Spaces the left edges evenly, whatever the widths; the first and the last stay. At 0, 10, 90
    // and 300 the step is 300 / 3 = 100. At least three objects are asked for, so the divisor is
    // not zero. The lookup goes by identity, so it needs the very objects that were passed in.
    place(objects) {
      const sorted = [...objects].sort((one, other) => one.placement.x - other.placement.x);
      const first = least(objects, "x");
      const step = (sorted.at(-1)!.placement.x - first) / (objects.length - 1);
      return (object) => first + sorted.indexOf(object) * step;
    },
  },
};

export function initPlaceControls(): void {
  for (const axis of ["x", "y"] as const) {
    const field = fieldOf(axis);
    field?.addEventListener("keydown", (event) => {
      if (event.key !== "Enter" && event.key !== "Escape") return;
      event.preventDefault();
      event.stopPropagation();
      // An empty field gives NaN and moves nothing. Escape writes nothing either.
      if (event.key === "Enter" && Number.isFinite(field.valueAsNumber)) moveTo(axis, field.valueAsNumber);
      // The focus has to go first, as show leaves a focused field alone. After Escape this brings
      // the old number back.
      field.blur();
      show();
    });
  }
  for (const [id, { axis, fewest, place }] of Object.entries(ARRANGEMENTS)) {
    document.getElementById(id)?.addEventListener("click", () => {
      const objects = chosenObjects();
      if (objects.length >= fewest) arrange(objects, axis, place(objects));
    });
  }
  onSelection(show);
  onEditMode(show);
  audioObjects.onChange(show);
}

/**
 * The least of the chosen places goes to the typed one, and the others keep their distance from
 * it: 10 and 90 with 20 typed become 20 and 100.
 */
function moveTo(axis: Axis, place: number): void {
  const objects = chosenObjects();
  const by = place - least(objects, axis);
  // With a tolerance of 0, even a small typed change is carried out.
  arrange(objects, axis, (object) => object.placement[axis] + by, 0);
}

function arrange(
  objects: readonly AudioObject[],
  axis: Axis,
  placeOf: (object: AudioObject) => number,
  close = CLOSE,
): void {
  audioObjects.batch(() => {
    for (const object of objects) {
      const place = placeOf(object);
      // An object close enough is not written, so a click that changes nothing writes nothing.
      if (Math.abs(place - object.placement[axis]) <= close) continue;
      audioObjects.change(object.id, { placement: { ...object.placement, [axis]: place } });
    }
  });
}

function show(): void {
  const objects = isEditing() ? chosenObjects() : [];
  showCluster("audio-pos-cluster", objects.length > 0);
  showCluster("audio-align-cluster", objects.length > 1);
  // Without objects the least place would be Infinity, so the fields keep what they held.
  if (objects.length === 0) return;
  for (const axis of ["x", "y"] as const) {
    const field = fieldOf(axis);
    // What a performer is typing stays.
    if (field && !field.matches(":focus")) field.value = String(Math.round(least(objects, axis)));
  }
}

function least(objects: readonly AudioObject[], axis: Axis): number {
  return Math.min(...objects.map(({ placement }) => placement[axis]));
}

function showCluster(id: string, isShown: boolean): void {
  const cluster = document.getElementById(id);
  // An empty value hands the display back to the style sheet.
  if (cluster) cluster.style.display = isShown ? "" : "none";
}

function fieldOf(axis: Axis): HTMLInputElement | null {
  return document.querySelector<HTMLInputElement>(`#audio-pos-${axis}`);
}
