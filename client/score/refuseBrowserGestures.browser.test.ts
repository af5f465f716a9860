/*
 * Fires made-up wheel, menu and pointer events at a plain element and at a text field, and tells
 * from the outcome which the browser would still act on. The text field must keep its own.
 */
import { expect, test } from "vitest";
import { refuseBrowserGestures } from "./refuseBrowserGestures.ts";

test("the browser keeps its hands off the score, but not off a text that is being written", async () => {
  document.body.innerHTML = `
    <div id="scoreContainer" style="width: 100px; height: 100px; overflow: hidden">
      <textarea></textarea><div id="far" tabindex="0" style="margin-left: 900px; width: 9px">A</div>
    </div>`;
  refuseBrowserGestures();
  const far = document.getElementById("far")!;
  const text = document.querySelector("textarea")!;
  // dispatchEvent returns false once a listener has prevented the default, which only works on a
  // cancelable event.
  const isRefused = (target: Element, event: Event) => !target.dispatchEvent(event);
  const wheel = () => new WheelEvent("wheel", { bubbles: true, cancelable: true });
  const menu = () => new PointerEvent("contextmenu", { bubbles: true, cancelable: true });
  const press = (pointerType: string) =>
    far.dispatchEvent(new PointerEvent("pointerdown", { pointerType, bubbles: true }));

  expect([isRefused(far, wheel()), isRefused(text, wheel())]).toEqual([true, false]);
  // The last press decides about the menus after it, so the order of these steps matters.
  press("touch");
  expect([isRefused(far, menu()), isRefused(text, menu())]).toEqual([true, false]);
  press("mouse");
  expect(isRefused(far, menu())).toBe(false);

  const container = document.getElementById("scoreContainer")!;
  // The container's own scroll listener was added earlier and runs first, so it has scrolled back
  // before this promise resolves.
  const scrolled = new Promise((resolve) => container.addEventListener("scroll", resolve, { once: true }));
  far.focus();
  await scrolled;
  expect(container.scrollLeft).toBe(0);
});
