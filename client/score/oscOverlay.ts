import { project } from "../state/project.ts";
import { element as makeElement } from "../ui/element.ts";
import { layOver } from "./overlays.ts";

export interface OscOverlay {
  readonly el: HTMLElement;
  /** Tells the value that has just been sent. */
  update(text: string): void;
  destroy(): void;
}

interface OscOverlayOptions {
  readonly anchorEl: Element;
  /** The address. */
  readonly label: string;
  /** On the middle of the element, or in the corner of its box. */
  readonly anchorMode?: "center" | "bbox";
}

/**
 * Tells beside an element where its values go as OSC. The preference `overlayMode` says what is seen: "addr", "vals"
 * for the latest values as well, or "off".
 */
export function createOscOverlay({ anchorEl, label, anchorMode = "bbox" }: OscOverlayOptions): OscOverlay {
  const el = makeElement("div", { class: "velmora-overlay" });
  const destroy = layOver(anchorEl, el, {
    keepsSize: true,
    ...(anchorMode === "center" && {
      anchor: ({ x, y, width, height }) => new DOMPoint(x + width / 2, y + height / 2),
    }),
  });
  const update = (text: string) => {
    const { overlayMode = "addr" } = project.velmoraPrefs;
    el.classList.toggle("hidden", overlayMode === "off");
    const said = overlayMode === "vals" && text ? `${label} — ${text}` : label;
    // Most of the time it stays as it is, sixty times a second.
    if (el.textContent !== said) el.textContent = said;
  };
  update("");
  return { el, update, destroy };
}
