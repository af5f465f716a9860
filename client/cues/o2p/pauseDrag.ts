import { labelOf } from "../../animation/labels/hitLabels.ts";
import type { Scope } from "../../core/scope.ts";
import { lastOfEach } from "../../parser/cueParameter.ts";
import { screenMatrix } from "../../score/svgCoords.ts";
import { type DragGesture, watchDrag } from "../../ui/drag.ts";
import { type JourneyRun, onJourneyPaused } from "./journeyRun.ts";
import { isOn } from "./pathPlan.ts";

/** The press that has paused it is no drag. */
const SETTLE_MS = 100;

/** With `drag:1`, what rests on its way can be put anywhere, and goes on from the nearest place of its path. */
onJourneyPaused((journey, pause) => {
  if (!isOn(lastOfEach(journey.cfg.astArgs)["drag"])) return;
  const timer = setTimeout(() => offerDrag(journey, pause), SETTLE_MS);
  pause.add(() => clearTimeout(timer));
});

function offerDrag(journey: JourneyRun, pause: Scope): void {
  const { cfg, traveller, note } = journey;
  pause.add(() => {
    cfg._resumeT = undefined;
  });
  watchDrag(labelOf(cfg.uid)?.hit ?? traveller.element, pause, (): DragGesture => {
    let place: DOMPoint | null = null;
    return {
      move({ clientX, clientY }) {
        const matrix = screenMatrix(traveller.path);
        if (!matrix) return;
        place = new DOMPoint(clientX, clientY).matrixTransform(matrix.inverse());
        traveller.takeOff(place);
      },
      end(isCancelled) {
        if (isCancelled || !place) return;
        journey.goOnFrom(traveller.table.nearest(place.x, place.y));
        cfg._resumeT = journey.getPhase();
        // Until then it stays where the hand has left it.
        traveller.takeOff(place);
      },
    };
  });
  note("⏸ drag to reposition");
}
