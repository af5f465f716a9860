import { presets, scopeChanged } from "../state/presetScope.ts";
import { viewOf } from "../state/view.ts";
import { element } from "../ui/element.ts";
import { endNotice, openNoticeBar, showNotice } from "../ui/noticeBar.ts";
import { setPresetScope } from "./controlShared.ts";

const ID = "apart-sign";
const MEANING =
  "Composition: the other screens don't follow the faders and fields that you move here. Outside software still hears them.";

/** Says, as long as it is so, that the hands on this screen move nobody else's, and how they do again. */
function show(): void {
  document.getElementById(ID)?.remove();
  if (presets.presetScope !== "composition") return;
  const back = element("button", { type: "button", class: "button" }, "Move for all");
  back.addEventListener("click", () => setPresetScope("user"));
  const sign = openNoticeBar(ID, [back]);
  // It lies over the score for long.
  if (sign) sign.message.textContent = "You move this screen only";
}

if (["score", "controlxy"].includes(viewOf(location.search))) {
  show();
  scopeChanged.on(({ scope }) => {
    show();
    if (scope === "composition") showNotice(MEANING);
    else endNotice(MEANING);
  });
}
