import { makeScope } from "../../core/scope.ts";
import { watchHold } from "../../ui/drag.ts";
import { element } from "../../ui/element.ts";

/** All in px. */
const MIN_W = 260;
const MIN_H = 200;
const MIN_SECTION = 40;

/** Of the window's height: bars of the browser that come and go leave more. */
const KEYBOARD_LEAVES = 0.8;

/** In which direction each handle takes its edges: -1 for left and top, 1 for right and bottom. */
const EDGES = {
  n: { x: 0, y: -1 },
  s: { x: 0, y: 1 },
  w: { x: -1, y: 0 },
  e: { x: 1, y: 0 },
  nw: { x: -1, y: -1 },
  ne: { x: 1, y: -1 },
  sw: { x: -1, y: 1 },
  se: { x: 1, y: 1 },
};

/** Lets a floating panel be resized by its edges and corners. The edge across stays where it is. */
export function makeResizable(panel: HTMLElement): void {
  for (const [name, { x, y }] of Object.entries(EDGES)) {
    const handle = element("div", { class: "resize-handle", "data-edge": name });
    watchHold(handle, makeScope(), (press) => {
      const box = panel.getBoundingClientRect();
      const resize = (dx: number, dy: number) => {
        const width = Math.max(MIN_W, box.width + x * dx);
        const height = Math.max(MIN_H, box.height + y * dy);
        const left = x < 0 ? box.right - width : box.left;
        const top = y < 0 ? box.bottom - height : box.top;
        for (const [side, size] of Object.entries({ left, top, width, height }))
          panel.style.setProperty(side, `${size}px`);
        panel.style.right = panel.style.bottom = "auto";
      };
      resize(0, 0);
      return {
        move: (pointer) => resize(pointer.clientX - press.clientX, pointer.clientY - press.clientY),
        end() {},
      };
    });
    panel.append(handle);
  }
}

/** Where the screen has a keyboard, it lies over the page, and the page does not know of it. */
export function keepAboveKeyboard(panel: HTMLElement): void {
  const screen = window.visualViewport;
  screen?.addEventListener("resize", () => {
    const isOpen = screen.height * screen.scale < innerHeight * KEYBOARD_LEAVES;
    panel.toggleAttribute("data-keyboard", isOpen);
    if (isOpen) panel.style.setProperty("--height-above-keyboard", `${screen.height}px`);
    else panel.style.removeProperty("--height-above-keyboard");
  });
}

/** A bar between two sections, which gives to one what it takes from the other. */
export function makeDivider(above: HTMLElement, below: HTMLElement): HTMLElement {
  const bar = element("div", { class: "livecode-divider" });
  watchHold(bar, makeScope(), (press) => {
    const heights = [above.offsetHeight, below.offsetHeight] as const;
    const resize = (dy: number) => {
      setHeight(above, heights[0] + dy);
      setHeight(below, heights[1] - dy);
    };
    resize(0);
    bar.classList.add("active");
    return {
      move: ({ clientY }) => resize(clientY - press.clientY),
      end: () => bar.classList.remove("active"),
    };
  });
  return bar;
}

function setHeight(section: HTMLElement, height: number): void {
  Object.assign(section.style, { flex: "none", height: `${Math.max(MIN_SECTION, height)}px` });
}
