import { publish } from "../../core/pageGlobals.ts";
import { afterFrames } from "../../core/waitForFrames.ts";
import { drawnAs } from "../../score/drawnName.ts";
import { isRendered } from "../../score/isRendered.ts";
import { noteProblem } from "../../score/problems.ts";
import { measureSpan, readScoreRuler } from "../../score/worldCoords.ts";
import { geometry } from "../../state/geometry.ts";
import { marks } from "../../state/rehearsalMarks.ts";
import { unitsBetween } from "../../state/scoreDirection.ts";
import { transport } from "../../state/transport.ts";
import { showNotice } from "../../ui/noticeBar.ts";
import { pinShiftOf } from "../pins/cuePin.ts";
import { type CountedJump, jumpTo } from "../playback.ts";
import { leadByHand } from "./eventIdentity.ts";
import { justLedTo } from "./landing.ts";

/** A place that performers step and jump to. */
export interface NavPoint {
  readonly name: string;
  /** World units. */
  readonly x: number;
  readonly source: "rehearsal" | "marker";
  /** The id of a marker's contribution. */
  readonly id?: string;
}

export interface JumpOptions extends CountedJump {
  /** A navigation cue jumps: its own count of passes goes on. */
  readonly fromCue?: boolean;
}

/** World units: a playhead this near to a point stands on it. */
const STANDS_ON = 1;
/** Frames in which a score that has just come back into view is laid out. */
const LAYOUT_FRAMES = 2;

let markerPoints: () => readonly NavPoint[] = () => [];

/** Lets performers' own markers be stepped to as well. */
export function setMarkerPoints(read: () => readonly NavPoint[]): void {
  markerPoints = read;
}

/** In the order in which the music comes to them; a rehearsal mark is before a marker at the same place. */
export function getUnifiedNavPoints(): NavPoint[] {
  const rehearsal = marks.sortedMarks.flatMap((name): NavPoint[] => {
    const mark = marks.rehearsalMarks[name];
    return mark ? [{ name, x: mark.x, source: "rehearsal" }] : [];
  });
  return [...rehearsal, ...markerPoints()].sort((a, b) => unitsBetween(b.x, a.x));
}

export function jumpToNextRehearsalMark(): void {
  leadByHand("on", () =>
    step(
      (points, from) => points.find(({ x }) => from.every((place) => unitsBetween(place, x) > STANDS_ON)),
      "[NAV] Already past the last navigation point.",
    ),
  );
}

export function jumpToPreviousRehearsalMark(): void {
  leadByHand("back", () =>
    step(
      (points, from) => points.findLast(({ x }) => from.every((place) => unitsBetween(x, place) > STANDS_ON)),
      "[NAV] Already before the first navigation point.",
    ),
  );
}

type Choose = (points: readonly NavPoint[], from: readonly number[]) => NavPoint | undefined;

function step(choose: Choose, atTheEnd: string): void {
  const points = getUnifiedNavPoints();
  const { playheadX } = transport;
  const last = justLedTo();
  // Pressed again, it goes beyond the point to which it has led, though the music has left that a little.
  const goesOn = last !== null && points.some(({ x }) => Math.abs(x - last) <= STANDS_ON);
  const point = (goesOn && choose(points, [playheadX, last])) || choose(points, [playheadX]);
  if (point) jumpTo(point.x, "mark");
  else if (points.length > 0) console.log(atTheEnd);
  else {
    console.warn("[NAV] No navigation points available.");
    explainNoMarks();
  }
}

/** Says why a press on the buttons for marks does nothing. */
export function explainNoMarks(): void {
  showNotice("This score has no rehearsal marks. Markers that you drop (M) can be jumped to as well.");
}

/** Jumps to a rehearsal mark, else to the first marker of that name, else to the element with that id. */
export function jumpToRehearsalMark(mark: string, options: JumpOptions = {}): void {
  const x = marks.rehearsalMarks[mark]?.x ?? markerPoints().find(({ name }) => name === mark)?.x;
  if (x !== undefined) jumpTo(x, causeOf(options), counted(options));
  else jumpToElement(mark, options, true);
}

function jumpToElement(id: string, options: JumpOptions, mayRetry: boolean): void {
  const { scoreContainer } = geometry;
  const element = scoreContainer?.querySelector(`#${CSS.escape(id)}`) ?? drawnAs(scoreContainer, id);
  if (!element) {
    console.error(`[JUMP] Mark "${id}" not found in rehearsal marks, user markers, or element ids.`);
    noteProblem(`nav(jump@${id})`, `there is no mark, marker or shape called “${id}” to go to.`);
    return;
  }
  const ruler = isRendered(element) ? readScoreRuler() : null;
  const span = ruler && measureSpan(element, ruler);
  if (span) {
    jumpTo((span.start + span.end) / 2 - pinShiftOf(element), causeOf(options), counted(options));
  } else if (mayRetry) {
    console.warn(`[JUMP] "${id}" is not on screen yet (0×0) — retrying next frame.`);
    afterFrames(LAYOUT_FRAMES, () => jumpToElement(id, options, false));
  } else {
    console.error(
      `[JUMP] "${id}" still not measurable — jump abandoned rather than sending the playhead to the start of the score.`,
    );
  }
}

const counted = ({ cue, pass }: JumpOptions): CountedJump => ({ cue, pass });

function causeOf({ fromCue }: JumpOptions): "cue" | "mark" {
  return fromCue ? "cue" : "mark";
}

publish({ getUnifiedNavPoints, jumpToNextRehearsalMark, jumpToPreviousRehearsalMark, jumpToRehearsalMark });
