import type { Scope } from "../../core/scope.ts";
import { layOver } from "../../score/overlays.ts";
import { element } from "../../ui/element.ts";
import { svgElement } from "../../ui/svgElement.ts";
import { createUtilityPresets, faderPresets } from "../o2pPresets.ts";
import { faderGroups } from "../pathFaders.ts";
import { makeLauncherBar } from "./launcherBar.ts";

const SIZE = { slots: 6, banks: 3, width: 326 };
/** Pixels between the faders and what lies under them. */
const GAP = 8;

/**
 * Lays a button under a group of faders, which opens the launcher of their presets. Both stay where the group is, show
 * with it, and go with its drawing.
 */
export function createO2PLauncher(groupId: string, scope: Scope): void {
  const paths = () => Object.values(faderGroups[groupId]?.faders ?? {}).map(({ pathEl }) => pathEl);
  const [first] = paths();
  if (!first) return;
  const bar = makeLauncherBar(faderPresets, groupId, SIZE, scope);
  bar.classList.add("o2p-launcher");
  bar.hidden = true;
  const circle = svgElement("circle", {
    class: "o2p-launcher-circle",
    cx: 10,
    cy: 10,
    r: 7.5,
    "data-uid": groupId,
  });
  const toggle = element(
    "button",
    { type: "button", class: "o2p-launcher-toggle", title: "Presets", "aria-expanded": "false" },
    svgElement("svg", { viewBox: "0 0 20 20", width: 20, height: 20 }, circle),
  );
  toggle.addEventListener("click", (event) => {
    event.stopPropagation();
    bar.hidden = !bar.hidden;
    toggle.setAttribute("aria-expanded", String(!bar.hidden));
  });
  const controls = element("div", { class: "o2p-control-bar", "data-uid": groupId }, toggle);
  const area = element("div", { class: "controlxy-launcher-container o2p-launcher-area" }, controls, bar);
  createUtilityPresets(groupId);
  const remove = layOver(first, area, {
    keepsSize: true,
    anchor() {
      const boxes = paths().map((path) => path.getBoundingClientRect());
      const shown = boxes.filter(({ width, height }) => width > 0 || height > 0);
      return new DOMPoint(
        Math.min(...shown.map(({ left }) => left)),
        Math.max(...shown.map(({ bottom }) => bottom)) + GAP,
      );
    },
  });
  scope.add(remove);
}
