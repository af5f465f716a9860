import { beforeEach, expect, test } from "vitest";
import { element } from "./element.ts";
import { makeDraggable, makePanel } from "./panel.ts";

beforeEach(async () => {
  document.body.replaceChildren();
  // The click after a drag is swallowed in the same moment.
  await new Promise((resolve) => setTimeout(resolve));
});

function drag(on: Element, from: [number, number], to: [number, number]): void {
  const point = (type: string, [clientX, clientY]: [number, number]) =>
    on.dispatchEvent(new PointerEvent(type, { clientX, clientY, bubbles: true, pointerId: 1 }));
  point("pointerdown", from);
  point("pointermove", to);
  point("pointerup", to);
}

test.each([
  ["by left and top", "left: 100px; top: 80px", ["200px", "180px"]],
  ["by right and top", "right: 100px; top: 80px", [`${innerWidth - 100}px`, "180px"]],
  ["by right and bottom", "right: 100px; bottom: 80px", [`${innerWidth - 100}px`, `${innerHeight - 30}px`]],
  [
    "beside its place by a transform",
    "left: 100px; top: 80px; transform: translateY(-50%)",
    ["200px", "180px"],
  ],
])("a sheet that stands %s follows the hand without a jump", (_, place, [left, top]) => {
  const field = element("input");
  const handle = element("div", { style: "height: 20px" }, field);
  const sheet = element("div", { style: `position: fixed; width: 100px; height: 50px; ${place}` }, handle);
  document.body.append(sheet);
  makeDraggable(sheet, handle);
  const before = sheet.getAttribute("style");
  drag(field, [150, 90], [250, 190]);
  expect(sheet.getAttribute("style")).toBe(before);
  drag(handle, [150, 90], [250, 190]);
  expect([sheet.style.left, sheet.style.top]).toEqual([left, top]);
});

test("a panel keeps what is in it while it is closed, by its cross or by Escape", () => {
  const field = element("input");
  const { panel, open, isOpen } = makePanel("tools", "Tools", field);
  expect(isOpen()).toBe(false);
  open();
  field.value = "kept";
  dispatchEvent(new KeyboardEvent("keydown", { key: "Escape" }));
  expect(isOpen()).toBe(false);
  open();
  expect(field.value).toBe("kept");
  panel.querySelector("button")?.click();
  expect(isOpen()).toBe(false);
});
