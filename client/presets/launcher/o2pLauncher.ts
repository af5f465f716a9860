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
const BUTTON = 40;

/**
 * Lays a button under a group of faders, or beside one that reaches down to the controls. It opens the launcher of
 * their presets. Both stay where the group is, show with it, and go with its drawing.
 */
export function createO2PLauncher(groupId: string, scope: Scope): void {
  const faders = () => Object.values(faderGroups[groupId]?.faders ?? {});
  const [first] = faders();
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
    if (!bar.hidden) keepInSight(bar, toggle);
  });
  const controls = element("div", { class: "o2p-control-bar", "data-uid": groupId }, toggle);
  const area = element("div", { class: "controlxy-launcher-container o2p-launcher-area" }, controls, bar);
  createUtilityPresets(groupId);
  const remove = layOver(first.pathEl, area, {
    keepsSize: true,
    anchor() {
      const boxes = faders().map(({ pathEl, reach }) => ({ box: pathEl.getBoundingClientRect(), reach }));
      const shown = boxes.filter(({ box: { width, height } }) => width > 0 || height > 0);
      const below = Math.max(...shown.map(({ box, reach }) => box.bottom + reach())) + GAP;
      const lowest = endOfSight() - BUTTON;
      if (below <= lowest) return new DOMPoint(Math.min(...shown.map(({ box }) => box.left)), below);
      return new DOMPoint(Math.max(...shown.map(({ box, reach }) => box.right + reach())) + GAP, lowest);
    },
  });
  scope.add(remove);
}

/** It opens under its button; where the room ends there, beside it or above, so that the button stays in reach. */
function keepInSight(bar: HTMLElement, button: HTMLElement): void {
  bar.style.translate = "";
  const [box, { top, right }] = [bar.getBoundingClientRect(), button.getBoundingClientRect()];
  const bottom = endOfSight();
  const hasRoomBelow = box.bottom <= bottom;
  const isBeside = !hasRoomBelow && right + box.width <= innerWidth;
  const x = isBeside ? right : Math.max(0, Math.min(box.left, innerWidth - box.width));
  const y = hasRoomBelow ? box.top : (isBeside ? bottom : top) - box.height;
  bar.style.translate = `${x - box.left}px ${y - box.top}px`;
}

/** The score goes on under the controls. */
function endOfSight(): number {
  const controls = document.getElementById("controls")?.getBoundingClientRect();
  return controls?.height ? controls.top : innerHeight;
}
