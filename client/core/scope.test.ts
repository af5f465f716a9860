/*
 * Exercises how a scope ends: order, failures, repeated calls and late additions, then parts that
 * end before the whole. Each clean-up writes a word into `gone`, so the list shows both order and
 * repeats.
 */
import { expect, test, vi } from "vitest";
import { makeScope } from "./scope.ts";

test("a scope ends once, in reverse order, its children included and a failing clean-up passed over", () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const gone: string[] = [];
  const scope = makeScope();
  scope.add(() => gone.push("stage"));
  const page = scope.child();
  page.add(() => gone.push("page"));
  // Added last, so it runs first, and its error must not keep the others from running.
  scope.add(() => {
    throw new Error("already gone");
  });
  scope.dispose();
  scope.dispose();
  expect(gone).toEqual(["page", "stage"]);
  expect(page.signal.aborted).toBe(true);
  scope.add(() => gone.push("late"));
  expect(gone).toEqual(["page", "stage", "late"]);
  vi.restoreAllMocks();
});

test("what ends earlier is over once, and the scope knows nothing of it any more", () => {
  const gone: string[] = [];
  const scope = makeScope();
  const endVoice = scope.add(() => gone.push("voice"));
  const run = scope.child();
  run.add(() => gone.push("run"));
  endVoice();
  // Ending the child also removes its entry from the parent, whose own end then has nothing left
  // to run.
  run.dispose();
  endVoice();
  scope.dispose();
  expect(gone).toEqual(["voice", "run"]);
});
