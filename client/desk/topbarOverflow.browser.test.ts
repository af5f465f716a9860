import { expect, test, vi } from "vitest";
import { initTopbarOverflow } from "./topbarOverflow.ts";

test("groups that find no room move into the panel, the least needed first, and come back", async () => {
  document.body.innerHTML = `
    <style>.bar-row { display: flex; width: 400px } .bar-row > * { flex: none } .hidden { display: none }</style>
    <div class="bar-row">
      <div id="transport" style="width: 100px"></div>
      <div id="speed" data-overflow="1"><span style="display: inline-block; width: 100px"></span></div>
      <div id="sound" data-overflow="2"><span style="display: inline-block; width: 100px"></span></div>
      <div class="bar-more hidden" style="width: 40px"><div class="bar-more-panel" style="display: none"></div></div>
    </div>`;
  const row = document.querySelector<HTMLElement>(".bar-row")!;
  const inPanel = () => [...document.querySelectorAll(".bar-more-panel > *")].map(({ id }) => id);
  initTopbarOverflow();
  for (const { width, moved } of [
    { width: 400, moved: [] },
    { width: 280, moved: ["sound"] },
    { width: 160, moved: ["speed", "sound"] },
    { width: 400, moved: [] },
  ]) {
    row.style.width = `${width}px`;
    await vi.waitFor(() => expect(inPanel()).toEqual(moved));
    expect(document.querySelector(".bar-more")!.classList.contains("hidden")).toBe(moved.length === 0);
  }
  expect([...row.children].map(({ id }) => id)).toEqual(["transport", "speed", "sound", ""]);
});
