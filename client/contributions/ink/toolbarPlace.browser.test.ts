import { expect, test } from "vitest";
import { project } from "../../state/project.ts";
import { makeMovable, showToolbar } from "./toolbarPlace.ts";

const KEY = "velmora-draw-toolbar-pos::hall";
/** Where the page has put it. */
const HOME = [30, 300];

test.each<[stored: string, place: number[]]>([
  ['{"x":1,"y":60}', [1, 60]],
  // Under the top bar, or out of the window: it would be out of reach.
  ['{"x":1,"y":59}', HOME],
  ['{"x":0,"y":60}', HOME],
  [`{"x":${innerWidth - 100},"y":60}`, HOME],
  ['{"x":"1"', HOME],
])("a toolbar stored at %s comes back at %j, and stays where a hand leaves it", (stored, place) => {
  project.currentProject = "hall";
  localStorage.setItem(KEY, stored);
  const foot = document.createElement("div");
  foot.style.cssText = "position: fixed; left: 30px; top: 300px";
  const toolbar = document.createElement("div");
  toolbar.style.cssText = "width: 100px; height: 40px";
  toolbar.hidden = true;
  foot.append(toolbar);
  document.body.append(foot);
  makeMovable(toolbar, toolbar);
  const placeNow = () => {
    const { left, top } = toolbar.getBoundingClientRect();
    return [left, top];
  };

  showToolbar(toolbar, true);
  expect(placeNow()).toEqual(place);
  showToolbar(toolbar, false);
  expect(localStorage.getItem(KEY)).toBe(stored);
  showToolbar(toolbar, true);
  const at = (type: string, clientX: number, clientY: number) =>
    toolbar.dispatchEvent(new PointerEvent(type, { bubbles: true, isPrimary: true, clientX, clientY }));
  at("pointerdown", 0, 0);
  at("pointermove", 20, 5);
  at("pointerup", 20, 5);
  const [x, y] = [place[0]! + 20, place[1]! + 5];
  expect(placeNow()).toEqual([x, y]);
  showToolbar(toolbar, false);
  expect(JSON.parse(localStorage.getItem(KEY)!)).toEqual({ x, y });
  foot.remove();
});
