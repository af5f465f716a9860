import { scoreDrawing } from "../../state/geometry.ts";
import { onProject } from "../../state/projectLife.ts";

/** Elements below which a drawing costs too little for anything to be done about it. */
const RICH = 3000;

// Nobody waits for it: the pictures themselves are made when the page has come to rest.
onProject("playable", (scope) => {
  const drawing = scoreDrawing();
  if (!drawing || drawing.getElementsByTagName("*").length < RICH) return;
  import("./stillPictures.ts").then(
    ({ showStillParts }) => scope.signal.aborted || showStillParts(drawing, scope),
    (error) => console.warn("[score] This rich drawing plays without pictures:", error),
  );
});
