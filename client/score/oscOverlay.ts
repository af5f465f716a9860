import { readPreference } from "../../common/preferences/preferences.ts";
import { scopeOf } from "../state/cueScope.ts";
import { chooseForScreen, onPreference } from "../state/preferences.ts";
import { project } from "../state/project.ts";
import { onProject } from "../state/projectLife.ts";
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

/** What is seen: the address, the latest values as well, or nothing. A press on the button goes to the next one. */
const NEXT_MODE = { addr: "vals", vals: "off", off: "addr" } as const;
type OverlayMode = keyof typeof NEXT_MODE;

const toggle = document.getElementById("overlay-toggle");
/** What this screen shows against the project's preference. */
let chosen: OverlayMode | undefined;
const overlays = new Set<() => void>();

/** Tells beside an element where its values go as OSC. */
export function createOscOverlay({ anchorEl, label, anchorMode = "bbox" }: OscOverlayOptions): OscOverlay {
  const el = makeElement("div", { class: "velmora-overlay" });
  const scope = scopeOf(anchorEl).child();
  scope.add(
    layOver(anchorEl, el, {
      keepsSize: true,
      anchor: anchorMode === "center" ? middleOf : cornerInSight,
    }),
  );
  let values = "";
  const show = () => {
    const mode = overlayMode();
    el.classList.toggle("hidden", mode === "off");
    const said = mode === "vals" && values ? `${label} — ${values}` : label;
    // Most of the time it stays as it is, sixty times a second.
    if (el.textContent !== said) el.textContent = said;
  };
  show();
  overlays.add(show);
  scope.add(() => overlays.delete(show));
  if (toggle) toggle.hidden = false;
  return {
    el,
    update(text) {
      values = text;
      show();
    },
    destroy: scope.dispose,
  };
}

function middleOf({ x, y, width, height }: DOMRect): DOMPoint {
  return new DOMPoint(x + width / 2, y + height / 2);
}

/** Px from the window's edges. The upper one has a bar. */
const INSET = { left: 8, top: 48 };

/** The upper left corner. Of what reaches beyond the window, the first that is seen of it: lanes are long. */
function cornerInSight({ left, top, right, bottom }: DOMRect): DOMPoint {
  return new DOMPoint(
    Math.min(Math.max(left, INSET.left), right),
    Math.min(Math.max(top, INSET.top), bottom),
  );
}

function overlayMode(): OverlayMode {
  return chosen ?? readPreference(project.velmoraPrefs, "overlayMode");
}

function cycleOverlayMode(): void {
  chosen = NEXT_MODE[overlayMode()];
  chooseForScreen("overlayMode", chosen);
  console.log("[overlay] mode →", chosen);
  showMode();
}

function showMode(): void {
  for (const show of overlays) show();
  if (toggle) toggle.textContent = overlayMode();
}

toggle?.addEventListener("click", cycleOverlayMode);
onPreference("overlayMode", (wanted) => {
  chosen = wanted === readPreference(project.velmoraPrefs, "overlayMode") ? undefined : wanted;
  showMode();
});
onProject("opening", () => {
  if (toggle) toggle.hidden = true;
});
