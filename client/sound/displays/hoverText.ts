import type { Scope } from "../../core/scope.ts";
import { element } from "../../ui/element.ts";
import type { LabelText } from "./label.ts";

/** Pixels from the pointer. */
const AWAY = { x: 10, y: 15 };

/** Shows the whole of a text that has too little room in the drawing, beside a pointer that rests on it. */
export function showOnHover(area: Element, scope: Scope, text: () => LabelText): void {
  let shown: HTMLElement | null = null;
  const hide = () => {
    shown?.remove();
    shown = null;
  };
  const { signal } = scope;
  area.addEventListener(
    "pointermove",
    (event) => {
      if (!(event instanceof PointerEvent) || event.pointerType !== "mouse") return;
      if (!shown) {
        shown = element("div", { class: "velmora-hover-text" }, ...nodesOf(text()));
        document.body.append(shown);
      }
      // At the window's edges it stays inside.
      const left = Math.min(event.clientX + AWAY.x, innerWidth - shown.offsetWidth);
      const top = Math.min(event.clientY + AWAY.y, innerHeight - shown.offsetHeight);
      Object.assign(shown.style, { left: `${left}px`, top: `${top}px` });
    },
    { signal },
  );
  area.addEventListener("pointerleave", hide, { signal });
  scope.add(hide);
}

function nodesOf(text: LabelText): (string | HTMLElement)[] {
  const parts = typeof text === "string" ? [text] : text;
  return parts.map((part) => (typeof part === "string" ? part : element("b", {}, part.marked)));
}
