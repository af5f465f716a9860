import { reasonOf } from "../../core/askServer.ts";
import { makeScope } from "../../core/scope.ts";
import { loadItems } from "../../presets/items/savedItems.ts";
import { element } from "../../ui/element.ts";
import { layOut, play } from "./drawPad.ts";
import { type DrawnPad, findPads } from "./findPads.ts";
import { BUTTONS_WIDTH, shareWindow } from "./padCells.ts";

/** A tablet that is turned takes a moment. */
const TURNED_MS = 200;

/**
 * Fills a window with the control pads of the project that the address names, for hands that play them beside the
 * score. They are the same as in there: whoever moves one moves everybody's.
 */
export async function showControlXY(): Promise<void> {
  const room = document.getElementById("scoreContainer");
  if (!room) return;
  const say = (text: string) => room.replaceChildren(element("p", {}, text));
  const project = new URLSearchParams(location.search).get("project");
  if (!project) {
    say("Add ?project= and the name of a project to the address: its control pads will be here.");
    return;
  }
  try {
    const [pads] = await Promise.all([findPads(project), loadItems(project)]);
    if (pads.length > 0) fillWindow(pads);
    else say(`“${project}” has no control pads.`);
  } catch (error) {
    say(`The control pads of “${project}” cannot be shown: ${reasonOf(error)}`);
  }
}

/** Anew whenever the window has another shape: the places of all handles are known. */
function fillWindow(pads: readonly DrawnPad[]): void {
  // The place of the score never scrolls.
  const room = element("main", { class: "pads" });
  document.body.append(room);
  let shown = makeScope();
  let turned: ReturnType<typeof setTimeout> | undefined;

  function show(): void {
    shown.dispose();
    shown = makeScope();
    const { columns, isLow } = shareWindow(pads.length, innerWidth, innerHeight);
    room.style.setProperty("--columns", String(columns));
    room.classList.toggle("pads--low", isLow);
    const cells = pads.map(() => element("section", { class: "pad-cell" }));
    room.replaceChildren(...cells);
    const shownPads = pads.flatMap((pad, index) => {
      const cell = cells[index]!;
      return layOut(pad, cell, isLow ? BUTTONS_WIDTH : cell.clientWidth, shown) ?? [];
    });
    // Once all have found their places, each knows how large it is.
    for (const pad of shownPads) play(pad, shown);
  }

  function showLater(): void {
    clearTimeout(turned);
    turned = setTimeout(() => (isHeld(room) ? showLater() : show()), TURNED_MS);
  }

  show();
  addEventListener("resize", showLater);
}

const isHeld = (room: HTMLElement) => room.querySelector(".controlxy-handle--active") !== null;
