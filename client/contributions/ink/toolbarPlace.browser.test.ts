import { expect, test } from "vitest";
import { project } from "../../state/project.ts";
import { showToolbar } from "./toolbarPlace.ts";

const KEY = "velmora-draw-toolbar-pos::hall";
const CENTRE = [innerWidth / 2 - 50, innerHeight / 2 - 20];

test.each<[stored: string, place: number[]]>([
  ['{"x":1,"y":60}', [1, 60]],
  // Under the top bar, or out of the window: it would be out of reach.
  ['{"x":1,"y":59}', CENTRE],
  ['{"x":0,"y":60}', CENTRE],
  [`{"x":${innerWidth - 100},"y":60}`, CENTRE],
  ['{"x":"1"', CENTRE],
])("a toolbar stored at %s comes back at %j, and stays where it is left", (stored, place) => {
  project.currentProject = "hall";
  localStorage.setItem(KEY, stored);
  const toolbar = document.createElement("div");
  toolbar.hidden = true;
  toolbar.style.cssText = "position: fixed; width: 100px; height: 40px";
  document.body.append(toolbar);
  showToolbar(toolbar, true);
  const { left, top } = toolbar.getBoundingClientRect();
  expect([left, top]).toEqual(place);
  toolbar.style.left = "7px";
  showToolbar(toolbar, false);
  expect(JSON.parse(localStorage.getItem(KEY)!)).toEqual({ x: 7, y: top });
  toolbar.remove();
});
