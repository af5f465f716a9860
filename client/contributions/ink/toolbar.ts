import { createColorPicker } from "../../ui/colorPicker.ts";
import { getDrawingPresetColors } from "../../ui/colors.ts";
import { element } from "../../ui/element.ts";
import { label, signButton } from "../signButton.ts";
import * as pen from "./pen.ts";
import { makeMovable, showToolbar } from "./toolbarPlace.ts";
import { isDrawMode, onInkTool, setDrawMode, toggleEraserMode, toggleSelectMode } from "./tools.ts";

const STROKE_SIZES = [1, 2, 3, 5, 8, 12, 16, 20] as const;

/** Stands beside the edit bar while one of the ink's tools is in the hand, or wherever a performer has moved it. */
export function makeInkToolbar(): HTMLElement {
  const { picker, setColor } = createColorPicker({
    currentColor: pen.getStrokeColor(),
    presets: getDrawingPresetColors(),
    compact: true,
    onChange(color) {
      pen.setStrokeColor(color);
      if (!isDrawMode()) setDrawMode(true);
    },
  });
  // The keys are the tools' again, and no longer the field's.
  picker.addEventListener("change", ({ target }) => target instanceof HTMLElement && target.blur());
  const widths = new Map(STROKE_SIZES.map((size) => [size as number, widthButton(size)]));

  const select = signButton("#sign-move", toggleSelectMode, "draw-select-btn");
  label(select, "Select & Move (tap a drawing to select, drag to move)");
  const eraser = signButton("#sign-eraser", toggleEraserMode, "draw-eraser-btn");
  label(eraser, "Eraser (tap strokes to delete)");
  const share = signButton("#sign-share-2", () => pen.toggleShareDrawing(), "draw-share-btn");

  const grip = element("div", { class: "vlm-draw-toolbar-handle" });
  const toolbar = element(
    "div",
    {
      id: "velmora-draw-toolbar",
      class: "vlm-draw-toolbar dark-panel",
      role: "toolbar",
      "aria-label": "Ink",
      hidden: true,
    },
    picker,
    separator(),
    element("div", { class: "vlm-draw-width-grid" }, ...widths.values()),
    separator(),
    select,
    separator(),
    eraser,
    separator(),
    share,
    grip,
  );
  makeMovable(toolbar, grip);

  function showPen(): void {
    setColor(pen.getStrokeColor());
    for (const [size, button] of widths) button.classList.toggle("selected", size === pen.getStrokeWidth());
    press(share, pen.isShareDrawing());
    label(
      share,
      pen.isShareDrawing()
        ? "Drawings shared with all clients (click for local only)"
        : "Drawings are local only (click to share)",
    );
  }
  showPen();
  pen.onPen(showPen);
  onInkTool((tool) => {
    press(select, tool === "select");
    press(eraser, tool === "eraser");
    showToolbar(toolbar, tool !== null);
  });
  return toolbar;
}

function widthButton(width: number): HTMLButtonElement {
  const dot = element("span", { class: "vlm-draw-width-dot" });
  dot.style.width = dot.style.height = `${Math.max(3, Math.min(16, width * 0.8 + 2))}px`;
  const button = element(
    "button",
    { type: "button", class: "vlm-draw-width-btn", "data-width": `${width}` },
    dot,
  );
  label(button, `Width ${width}`);
  button.addEventListener("click", () => pen.setStrokeWidth(width));
  return button;
}

function separator(): HTMLElement {
  return element("span", { class: "vlm-draw-separator" });
}

function press(button: HTMLElement, isPressed: boolean): void {
  button.setAttribute("aria-pressed", String(isPressed));
}
