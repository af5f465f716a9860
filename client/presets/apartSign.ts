import { isAnythingMovable } from "../control/roomPlaces.ts";
import { watchLayout } from "../core/frame.ts";
import { presets, scopeChanged } from "../state/presetScope.ts";
import { viewOf } from "../state/view.ts";
import { element } from "../ui/element.ts";
import { endNotice, showNotice } from "../ui/noticeBar.ts";
import { setPresetScope } from "./controlShared.ts";

const MEANING =
  "Composition: the other screens don't follow the faders and fields that you move here. Outside software still hears them.";

/**
 * Says beside the music, as long as it is so and there is something to move, that the hands on this screen move nobody
 * else's, and how they do again.
 */
const back = element("button", { type: "button", class: "button button--small" }, "Move for all");
const sign = element(
  "span",
  { id: "apart-sign", class: "hidden", title: MEANING },
  element("span", {}, "This screen only"),
  back,
);

const view = viewOf(location.search);
const place = (view === "score" && document.querySelector("#top-bar .bar-group--page")) || document.body;

const isNeeded = () => presets.presetScope === "composition" && (view === "controlxy" || isAnythingMovable());

if (["score", "controlxy"].includes(view)) {
  back.addEventListener("click", () => setPresetScope("user"));
  // From the beginning: the bar makes room for what it has then.
  place.prepend(sign);
  // A pad enters itself once it can be seen, which may be long after the score has opened.
  watchLayout(() => {
    const isShown = !sign.classList.contains("hidden");
    return isNeeded() === isShown ? undefined : () => void sign.classList.toggle("hidden", isShown);
  });
  scopeChanged.on(({ scope }) => {
    if (scope === "composition") showNotice(MEANING);
    else endNotice(MEANING);
  });
}
