import { labelOf } from "../../animation/labels/hitLabels.ts";
import { velmoraAnimRegistry } from "../../animation/registry.ts";
import { paced } from "../../core/pace.ts";
import { onMessage, send } from "../../core/room.ts";
import type { Scope } from "../../core/scope.ts";
import { lastOfEach } from "../../parser/cueParameter.ts";
import type { Point } from "../../score/paths/piece.ts";
import { screenMatrix } from "../../score/svgCoords.ts";
import { onProject } from "../../state/projectLife.ts";
import { type DragGesture, watchDrag } from "../../ui/drag.ts";
import { type JourneyRun, journeyOf, onJourneyPaused } from "./journeyRun.ts";
import { isOn } from "./pathPlan.ts";

/** For so many ms after a pause, a press is no drag: it is the one that has paused the object. */
const SETTLE_MS = 100;
/** How often the others are told where it is dragged, in ms. */
const TOLD_MS = 50;

/** What hands have put beside its path on other screens, by uid. */
const besides = new Map<string, Point>();

/** With `drag:1`, what rests on its way can be put anywhere, and goes on from the nearest place of its path. */
onJourneyPaused((journey, pause) => {
  const { cfg } = journey;
  if (!isOn(lastOfEach(cfg.astArgs)["drag"])) return;
  const timer = setTimeout(() => {
    const beside = besides.get(cfg.uid);
    if (beside) putBeside(journey, beside);
    offerDrag(journey, pause);
  }, SETTLE_MS);
  pause.add(() => {
    clearTimeout(timer);
    besides.delete(cfg.uid);
    cfg._resumeT = undefined;
  });
});

function offerDrag(journey: JourneyRun, pause: Scope): void {
  const { cfg, traveller, note } = journey;
  let place: DOMPoint | null = null;
  const tell = paced(
    TOLD_MS,
    () => {
      if (place) send("arm_sync", { uid: cfg.uid, state: "paused", beside: { x: place.x, y: place.y } });
    },
    pause,
  );
  watchDrag(labelOf(cfg.uid)?.hit ?? traveller.element, pause, (): DragGesture => {
    place = null;
    return {
      move({ clientX, clientY }) {
        const matrix = screenMatrix(traveller.path);
        if (!matrix) return;
        place = new DOMPoint(clientX, clientY).matrixTransform(matrix.inverse());
        traveller.takeOff(place);
        tell();
      },
      end(isCancelled) {
        if (isCancelled || !place) return;
        putBeside(journey, place);
        cfg._resumeT = journey.getPhase();
      },
    };
  });
  note("⏸ drag to reposition");
}

/** Puts an object beside its path. It stays there until it goes on, from the nearest place of its path. */
function putBeside(journey: JourneyRun, place: Point): void {
  const { traveller } = journey;
  journey.goOnFrom(traveller.table.nearest(place.x, place.y));
  traveller.takeOff(place);
}

function hear(uid: string, place: Point): void {
  besides.set(uid, place);
  const element = velmoraAnimRegistry[uid]?.el;
  const journey = element && journeyOf(element);
  if (journey?.cfg._armState === "paused") putBeside(journey, place);
}

onMessage("arm_sync", ({ uid, state, beside }) => {
  if (state === "paused" && beside) hear(uid, beside);
});
onMessage("anim_state_snapshot", ({ animStateMap = {} }) => {
  for (const [uid, { state, beside }] of Object.entries(animStateMap))
    if (state === "paused" && beside) hear(uid, beside);
});
onProject("opening", () => besides.clear());
