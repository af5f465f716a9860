import { expect, test, vi } from "vitest";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { svgElement } from "../../ui/svgElement.ts";
import { registerForTests } from "../animationForTests.ts";
import "./joinRoom.ts";

const told = openLineForTests();

test("who comes while the room shows a page asks where its shapes are once they move here", async () => {
  const questions = () => told.filter(({ type }) => type === "anim_pos_request").length;
  for (const moment of ["opening", "playable"] as const) await reachMoment(moment);
  expect(questions()).toBe(1);
  for (const id of ["leaf", "cloud"]) registerForTests(svgElement("rect", { id }));
  // What the leader says at this moment counts as older than their beginning.
  expect(questions()).toBe(1);
  await vi.waitFor(() => expect(questions()).toBe(2));
});
