/*
 * Holds each of three buttons with a simulated finger, and records the name shown and whether the
 * touch may still become a click.
 */
import { expect, test, vi } from "vitest";
import { initHeldNames } from "./heldNames.ts";

test("a button under a resting finger says its name and does nothing, but Play plays and panic hushes", async () => {
  document.body.innerHTML = `
    <div id="controls">
      <button title="Draw">d</button>
      <button id="stop-audio-button" title="Kill all audio">x</button>
      <div class="bar-group--transport"><button title="Play">p</button></div>
    </div>`;
  initHeldNames();
  const held = [...document.querySelectorAll("button")].map((button) => {
    vi.useFakeTimers();
    const touch = { pointerType: "touch", bubbles: true };
    button.dispatchEvent(new PointerEvent("pointerdown", touch));
    // 700 ms is past the 600 ms after which a hold counts.
    vi.advanceTimersByTime(700);
    // A browser makes no click of a touch whose end was cancelled.
    const isClick = button.dispatchEvent(new Event("touchend", { bubbles: true, cancelable: true }));
    // The release removes the listeners of this press. The name is still shown, as it goes 2000 ms
    // later by the faked clock.
    button.dispatchEvent(new PointerEvent("pointerup", touch));
    const name = document.getElementById("held-name")!;
    const shown = name.hidden ? null : name.textContent;
    vi.useRealTimers();
    return [shown, isClick];
  });
  expect(held).toEqual([
    ["Draw", false],
    ["Kill all audio", true],
    ["Play", true],
  ]);
});
