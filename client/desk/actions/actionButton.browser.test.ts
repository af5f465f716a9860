/*
 * Wires three rows to a real document and follows them from click to look. The lamp has its button
 * in the markup, the bell has to be given one, and the third row must get none.
 */
import { expect, test, vi } from "vitest";
import { tellSwitched } from "../../ui/switches.ts";
import type { Action } from "./action.ts";
import { wireActionButtons } from "./actionButton.ts";

test("a button says and does what its row tells, and shows how things stand, whoever has switched them", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  document.body.innerHTML = `
    <div id="top-bar"><div class="bar-group--tools"></div></div>
    <button id="lamp" data-needs="action"></button>`;
  let isLit = false;
  const lamp: Action = {
    key: "L",
    label: "Lamp",
    tooltip: () => (isLit ? "Put the lamp out" : "Light the lamp"),
    button: "lamp",
    isOn: () => isLit,
    run: () => (isLit = !isLit),
  };
  const broken: Action = {
    label: "Bell",
    button: "bell",
    sign: "#sign-mic",
    run: () => Promise.reject(new Error("no bell")),
  };
  // The third row inherits the bell's sign, so it is isPossible alone that keeps a button from
  // being made for it.
  wireActionButtons([lamp, broken, { ...broken, button: "impossible", isPossible: () => false }]);
  const button = document.getElementById("lamp")!;
  const look = () => [button.title, button.classList.contains("active"), "needs" in button.dataset];
  expect(look()).toEqual(["Light the lamp (Shift+L)", false, false]);
  button.click();
  // The click handler does not wait for perform, so the new look is awaited rather than expected
  // at once.
  await vi.waitFor(() => expect(look()).toEqual(["Put the lamp out (Shift+L)", true, false]));
  // Changed without a press: the button learns of it through the listener that wiring has
  // registered with onSwitched.
  isLit = false;
  tellSwitched();
  expect(look()).toEqual(["Light the lamp (Shift+L)", false, false]);

  const made = [...document.querySelectorAll<HTMLElement>("#top-bar button")];
  expect(made.map(({ id, title }) => [id, title])).toEqual([["bell", "Bell"]]);
  made[0]!.click();
  await vi.waitFor(() => expect(document.body.textContent).toContain("“Bell” does not work at the moment."));
});
