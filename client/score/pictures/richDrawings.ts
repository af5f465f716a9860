import { scoreDrawing } from "../../state/geometry.ts";
import { onProject } from "../../state/projectLife.ts";

/** Elements below which a drawing costs too little for anything to be done about it. */
const RICH = 3000;

onProject("playable", async (scope) => {
  const drawing = scoreDrawing();
  if (!drawing || drawing.getElementsByTagName("*").length < RICH) return;
  const { showStillParts } = await import("./stillPictures.ts");
  showStillParts(drawing, scope);
});
