import { nameForPeople } from "../../../score/drawnName.ts";
import { setAttributes } from "../../../ui/svgElement.ts";
import { onFader } from "./fader.ts";

/** To a screen reader a shape on a line is a fader, with the name that its composer has given it. */
onFader((fader) => {
  const { element, uid } = fader;
  const show = () => setAttributes(element, { "aria-valuenow": fader.share.toFixed(2) });
  const name = nameForPeople(element) || uid;
  setAttributes(element, { role: "slider", "aria-label": name, "aria-valuemin": "0", "aria-valuemax": "1" });
  fader.onMoved(show);
  show();
});
