import { animate } from "animejs";
import { expect, test, vi } from "vitest";
import "./animationEngine.ts";

test("the bundled tweening engine moves an SVG element", async () => {
  const circle = document.createElementNS("http://www.w3.org/2000/svg", "circle");
  animate(circle, { cx: 40, duration: 30, ease: "linear" });
  await vi.waitFor(() => expect(Number(circle.getAttribute("cx"))).toBe(40));
});
