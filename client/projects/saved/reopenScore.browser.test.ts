import { expect, test, vi } from "vitest";
import { makeScope } from "../../core/scope.ts";
import { project, replaceDrawingScope } from "../../state/project.ts";
import { registerReopening, reopenWhenFree } from "./reopenScore.ts";

test("a screen that several saves have waited for opens its score once", () => {
  vi.useFakeTimers();
  project._projectLoaded = true;
  replaceDrawingScope(makeScope());
  const open = vi.fn(() => {
    project._projectLoaded = false;
    setTimeout(() => replaceDrawingScope(makeScope()), 300);
    setTimeout(() => Object.assign(project, { _projectLoaded: true }), 900);
  });
  registerReopening(open);
  dispatchEvent(new PointerEvent("pointerdown", { buttons: 1 }));
  for (let save = 0; save < 2; save++) reopenWhenFree();
  vi.advanceTimersByTime(1000);
  expect(open).not.toHaveBeenCalled();
  dispatchEvent(new PointerEvent("pointerup"));
  vi.advanceTimersByTime(3000);
  expect(open).toHaveBeenCalledTimes(1);
  vi.useRealTimers();
});
