/*
 * Follows one picker through a colour outside the presets, a click on a swatch and a call of
 * setColor, and checks that a single choice is marked each time.
 */
import { expect, test, vi } from "vitest";
import { createColorPicker } from "./colorPicker.ts";

test("shows one colour as chosen, whoever chose it", () => {
  const onChange = vi.fn();
  const { picker, getColor, setColor } = createColorPicker({ currentColor: "#123456", onChange });
  const selected = () => [...picker.querySelectorAll(".selected")].map((each) => each.getAttribute("title"));
  expect([selected(), getColor()]).toEqual([["Custom color"], "#123456"]);
  picker.querySelector<HTMLElement>('[title="Blue"]')!.click();
  expect([selected(), getColor()]).toEqual([["Blue"], "#99c2ff"]);
  // Capitals still find the preset, and onChange hears nothing of it.
  setColor("#FF9999");
  expect(selected()).toEqual(["Red"]);
  expect(onChange.mock.calls).toEqual([["#99c2ff"]]);
});
