import { createColorPicker } from "../../ui/colorPicker.ts";
import { getDrawingPresetColors } from "../../ui/colors.ts";
import { element } from "../../ui/element.ts";
import { pressedKey } from "../../ui/keyNames.ts";
import { makeDraggable } from "../../ui/makeDraggable.ts";
import { svgElement } from "../../ui/svgElement.ts";
import { UNDO_STROKE } from "./inkKeys.ts";
import * as pen from "./pen.ts";
import { showToolbar } from "./toolbarPlace.ts";
import { isDrawMode, onInkTool, setDrawMode, toggleEraserMode, toggleSelectMode } from "./tools.ts";

const STROKE_SIZES = [1, 2, 3, 5, 8, 12, 16, 20] as const;

/** Floats over the score while one of the ink's tools is in the hand. */
export function createDrawToolbar(): void {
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

  const select = toolButton("draw-select-btn", "assets/icons.svg#move", toggleSelectMode);
  label(select, "Select & Move (tap a drawing to select, drag to move)");
  const eraser = toolButton("draw-eraser-btn", "assets/icons.svg#eraser", toggleEraserMode);
  label(eraser, "Eraser (tap strokes to delete)");
  const share = toolButton("draw-share-btn", "assets/icons.svg#share-2", () => pen.toggleShareDrawing());
  const undo = toolButton("draw-undo-btn", "assets/icons.svg#undo-2", UNDO_STROKE.run);
  label(undo, `Undo last stroke (${pressedKey(UNDO_STROKE.key)})`);

  const grip = element("div", { class: "vlm-draw-toolbar-handle" });
  const hints = element(
    "div",
    { class: "vlm-draw-hints" },
    element("span", { title: "Delete selected" }, "Del"),
    element("span", { title: "Exit" }, "Esc"),
  );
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
    separator(),
    undo,
    hints,
    grip,
  );
  document.body.append(toolbar);
  makeDraggable(toolbar, grip);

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

function toolButton(id: string, icon: string, act: () => void): HTMLButtonElement {
  const picture = svgElement(
    "svg",
    { class: "icon", viewBox: "0 0 24 24" },
    svgElement("use", { href: icon }),
  );
  const button = element("button", { id, type: "button", class: "icon-button" }, picture);
  button.addEventListener("click", act);
  return button;
}

function separator(): HTMLElement {
  return element("span", { class: "vlm-draw-separator" });
}

function press(button: HTMLElement, isPressed: boolean): void {
  button.setAttribute("aria-pressed", String(isPressed));
}

function label(button: HTMLElement, text: string): void {
  button.title = text;
  button.setAttribute("aria-label", text);
}
