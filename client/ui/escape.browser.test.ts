/*
 * Presses Escape against simple layers and against a list in a dialog, and checks what closes and
 * whether the key is left to others. Layers stay registered from test to test, so the simple ones
 * count as active only while their id is in the set `open`.
 */
import { expect, test, vi } from "vitest";
import { createCustomSelect } from "./customSelect.ts";
import { openDialogCard } from "./dialogCard.ts";
import { type EscapeLayer, registerEscapeLayer } from "./escape.ts";

const open = new Set<string>();

function layer(id: string, tier: EscapeLayer["tier"]): void {
  open.add(id);
  registerEscapeLayer({ id, tier, isActive: () => open.has(id), dismiss: () => void open.delete(id) });
}

/** Answers whether anybody else may still use the key. */
function pressEscape(on: Element = document.body, more: KeyboardEventInit = {}): boolean {
  // `dispatchEvent` gives false once a listener has called `preventDefault`, as `backOut` does
  // when it finds a layer. This works only for a cancelable event.
  return on.dispatchEvent(
    new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true, ...more }),
  );
}

test("each press backs out of one thing, the innermost first, and one that fails keeps nobody in", () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  layer("drawing", "mode");
  layer("console", "panel");
  layer("menu", "popup");
  layer("dialog", "popup");
  const isActive = () => {
    throw new Error("lost its element");
  };
  // Its tier is the innermost, so it would go first if it counted as active; `attempt` turns the
  // throw into false, and the others get their turn.
  registerEscapeLayer({ id: "broken", tier: "overlay", isActive, dismiss() {} });
  const left = [1, 2, 3, 4].map(() => {
    pressEscape();
    return [...open].join(" ");
  });
  // Menu and dialog share a tier, and the menu was registered first, so it goes first.
  expect(left).toEqual(["drawing console dialog", "drawing console", "drawing", ""]);
  expect(pressEscape()).toBe(true);
  vi.restoreAllMocks();
});

test("a text field keeps the key for its own edit, and so does whoever presses it with another", () => {
  layer("console", "panel");
  const field = document.body.appendChild(document.createElement("input"));
  expect([pressEscape(field), pressEscape(document.body, { ctrlKey: true }), open.has("console")]).toEqual([
    true,
    true,
    true,
  ]);
  field.remove();
  expect([pressEscape(), open.has("console")]).toEqual([false, false]);
});

test("a list closes before the dialog that it stands in, and one that went with its dialog takes no press", () => {
  const openWithList = () => {
    const { box, button } = createCustomSelect([{ value: "oboe", text: "Oboe" }], "oboe");
    const { close } = openDialogCard("choice", "Choose", box);
    button.click();
    return { close, isListOpen: () => button.ariaExpanded === "true" };
  };
  // The dialog closes while its list is still open. If that list still counted, it would take the
  // press and the answer would be false.
  openWithList().close();
  expect(pressEscape()).toBe(true);
  const { isListOpen } = openWithList();
  pressEscape();
  expect([isListOpen(), document.getElementById("choice") !== null]).toEqual([false, true]);
  pressEscape();
  expect(document.getElementById("choice")).toBeNull();
});
