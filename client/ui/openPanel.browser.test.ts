/*
 * Opens two panels far outside the window and checks that they are brought back in, and that
 * Escape closes them in reverse order.
 */
import { expect, test, vi } from "vitest";
import { openPanel } from "./openPanel.ts";

test("opens within the window, stays there as it grows, and closes by Escape, the last one first", async () => {
  const closed = vi.fn();
  const open = (id: string) => {
    const place = { x: 5000, y: 5000 };
    const { panel } = openPanel({ ...{ id, heading: id, class: "panel", place }, onClose: () => closed(id) });
    Object.assign(panel.style, { position: "fixed", width: "200px" });
    return panel;
  };
  open("one");
  const panel = open("two");
  panel.style.height = "300px";
  // The resize observer reports only after layout, so the new position has to be awaited.
  await vi.waitFor(() => expect(panel.getBoundingClientRect().bottom).toBeLessThanOrEqual(innerHeight));
  const press = () => dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", cancelable: true }));
  press();
  press();
  expect(closed.mock.calls).toEqual([["two"], ["one"]]);
  expect(document.querySelector(".panel")).toBeNull();
});
