/*
 * Checks when a newcomer asks for the places: at once when the score is playable, and again 200 ms
 * after something has begun.
 */
import { expect, test, vi } from "vitest";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { svgElement } from "../../ui/svgElement.ts";
import { registerForTests } from "../animationForTests.ts";
import "./joinRoom.ts";

const told = openLineForTests();

test("who comes asks where the shapes are once they move here, also those of a page that the room shows", async () => {
  const questions = () => told.filter(({ type }) => type === "anim_pos_request").length;
  for (const moment of ["opening", "playable"] as const) await reachMoment(moment);
  expect(questions()).toBe(1);
  await vi.waitFor(() => expect(questions()).toBe(2));
  for (const id of ["leaf", "cloud"]) registerForTests(svgElement("rect", { id }));
  // What the leader says at this moment counts as older than their beginning.
  expect(questions()).toBe(2);
  // Both registrations fall into one wait of 200 ms, so they add a single question.
  await vi.waitFor(() => expect(questions()).toBe(3));
});
