import { element } from "../../ui/element.ts";

/** A performer's colour beside their name: as letters, many colours could not be read on light or on dark. */
export function clientDot(color: string): HTMLElement {
  const dot = element("span", { class: "client-dot" });
  dot.style.setProperty("--client-colour", color);
  return dot;
}
