import type { PointerPlace } from "../../../ui/drag.ts";

/** Puts a sidebar on the side of the window where it does not cover what was pressed. */
export function turnFrom(sidebar: HTMLElement, { clientX }: PointerPlace): void {
  sidebar.classList.toggle("is-right", clientX < innerWidth / 2);
}
