/*
 * Tries panels in a real page, where sizes, focus and resize notices come from the browser. Each
 * test makes its own panels, moves or closes them as a user would, and reads back their state and
 * position. The panel module's list of open panels outlives a test, even though the body is
 * emptied, so what an earlier test left open lies beneath what the next one opens.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { element } from "./element.ts";
import { makePanel, openPanel } from "./panel.ts";

/**
 * With no field in focus the active element is the body, so the press does not pass through the
 * panel's own listener.
 */
const pressEscape = () =>
  document.activeElement!.dispatchEvent(
    new KeyboardEvent("keydown", { key: "Escape", cancelable: true, bubbles: true }),
  );

beforeEach(() => document.body.replaceChildren());

test("a panel keeps what is in it while it is closed, by its cross or by Escape", () => {
  const field = element("input");
  const { panel, open, isOpen } = makePanel({ id: "tools", heading: "Tools" }, field);
  expect(isOpen()).toBe(false);
  open();
  field.value = "kept";
  field.focus();
  // The first one leaves the field.
  pressEscape();
  expect(isOpen()).toBe(true);
  pressEscape();
  expect(isOpen()).toBe(false);
  open();
  expect(field.value).toBe("kept");
  panel.querySelector("button")?.click();
  expect(isOpen()).toBe(false);
});

test("a panel that was left outside the window, even in part, comes back when it is opened again", () => {
  const { panel, open, close } = makePanel({ id: "far", heading: "Far" });
  Object.assign(panel.style, {
    position: "fixed",
    width: "200px",
    left: `${innerWidth + 50}px`,
    top: "-90px",
  });
  open();
  // Asked for x = innerWidth + 50, it gets at most innerWidth - width - 20; asked for y = -90, it
  // gets at least 20.
  expect(panel.getBoundingClientRect()).toMatchObject({ right: innerWidth - 20, top: 20 });
  close();
  panel.style.height = "100px";
  panel.style.top = `${innerHeight - 30}px`;
  open();
  expect(panel.getBoundingClientRect().bottom).toBe(innerHeight - 20);
});

test("a panel that is let go below the window comes back whole, also one that stands by its middle", () => {
  const { panel, open } = makePanel({ id: "low", heading: "Low" });
  const style = { position: "fixed", left: "50px", top: "200px", width: "200px", height: "100px" };
  // The shift puts the visible top at 150 while offsetTop stays 200; placing has to add those 50
  // px back.
  Object.assign(panel.style, style, { transform: "translateY(-50%)" });
  open();
  const move = (on: EventTarget, type: string, clientY: number) =>
    on.dispatchEvent(new PointerEvent(type, { clientX: 80, clientY, bubbles: true, isPrimary: true }));
  move(panel.querySelector(".drag-handle")!, "pointerdown", 160);
  move(window, "pointermove", innerHeight - 5);
  move(window, "pointerup", innerHeight - 5);
  // Letting go uses a margin of 0, where opening keeps 20.
  expect(panel.getBoundingClientRect()).toMatchObject({ left: 50, bottom: innerHeight });
});

test("an editor opens within the window, stays there as it grows, and Escape closes the last one first", async () => {
  const closed = vi.fn();
  const open = (id: string) => {
    const place = { x: 5000, y: 5000 };
    const { panel } = openPanel({ id, heading: id, place, onClose: () => closed(id) });
    Object.assign(panel.style, { position: "fixed", width: "200px" });
    return panel;
  };
  open("one");
  const panel = open("two");
  panel.style.height = "300px";
  // The observer reports the new height only after layout, so the place is awaited.
  await vi.waitFor(() => expect(panel.getBoundingClientRect().bottom).toBeLessThanOrEqual(innerHeight));
  pressEscape();
  pressEscape();
  expect(closed.mock.calls).toEqual([["two"], ["one"]]);
  expect(document.querySelector(".panel")).toBeNull();
});

test("Escape passes over what keeps its work", () => {
  const { isOpen, close } = openPanel({ id: "work", heading: "Work", ignoresEscape: true });
  const other = openPanel({ id: "other", heading: "Other" });
  pressEscape();
  pressEscape();
  expect([isOpen(), other.isOpen()]).toEqual([true, false]);
  // No Escape closes this one, so it would stay in the shared list.
  close();
});
