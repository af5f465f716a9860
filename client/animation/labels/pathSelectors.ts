/*
 * Lays a ring over the score for a label whose uid has a group, and switches that group on or off
 * when the ring is clicked. addSelector enters the ring in `selectors` and hands its undoing to
 * the label's scope. A frame watcher then goes through `selectors` and shows or hides the rings by
 * the cue editor and `shownUntil`. Labels follow the same choice through the filter given to
 * onlyShowLabelsIf.
 */
import { watchFrame } from "../../core/frame.ts";
import { publish } from "../../core/pageGlobals.ts";
import { announce } from "../../core/windowEvents.ts";
import { elementNear } from "../../score/elementNear.ts";
import { layOver } from "../../score/overlays.ts";
import { cueEditor } from "../../state/cueEditor.ts";
import { ownColor } from "../../state/identity.ts";
import { element } from "../../ui/element.ts";
import { keepPresses } from "../../ui/ownPresses.ts";
import { onScreen, pointAlong } from "./anchor.ts";
import { groupOf, isGroupActive, isInActiveGroup, offerGroup, toggleGroupActive } from "./groups.ts";
import { type HitLabel, onLabelled, onlyShowLabelsIf } from "./hitLabels.ts";

/** A ring on a group's path, by which a performer chooses the group. Seen while the cue editor is open, or for a moment. */
interface PathSelector {
  readonly uid: string;
  readonly groupId: string;
  readonly dot: HTMLElement;
  readonly hit: HTMLElement;
  /** The label that turns the group. */
  readonly rotateOverlay: HTMLElement;
  readonly pathColor: string;
  readonly area: HTMLElement;
}

/**
 * Without a prototype, a uid such as "constructor" finds nothing inherited. The exported and
 * published names are this same object, so they change with it.
 */
const selectors: Record<string, PathSelector> = Object.create(null);
export const pathSelectors: Readonly<Record<string, PathSelector>> = selectors;

/** Part of the path before its ring. */
const ALONG = 0.22;
/** Px from the corner of a group that has no path. */
const BESIDE = 8;
const SHOWN_MS = 3000;
const UNCOLOURED = "#cc3333";

/**
 * Milliseconds on the clock of performance.now(); 0 is always past, so it means not shown.
 */
let shownUntil = 0;

function addSelector({ uid, groupEl, div, scope }: HitLabel): void {
  const groupId = groupOf(uid);
  if (groupId === null) return;
  const path = elementNear(groupEl, groupId);
  const names = { "data-uid": uid, "data-group-id": groupId };
  const dot = element("div", { class: "velmora-polygon-selector", ...names });
  const hit = element("div", { class: "velmora-polygon-selector-hit", ...names });
  const area = element("div", { class: "velmora-label velmora-path-selector" }, dot, hit);
  const pathColor = colorOf(path);
  area.style.setProperty("--path", pathColor);

  // The point on the path is found once, but its place on the screen at every call of `anchor`.
  // Without one the ring goes to the group's corner: right 200 and top 50 give 208, 42.
  const start = path instanceof SVGGeometryElement ? pointAlong(path, ALONG) : null;
  const anchor = ({ right, top }: DOMRect) =>
    (start && onScreen(start)) ?? new DOMPoint(right + BESIDE, top - BESIDE);
  scope.add(layOver(groupEl, area, { keepsSize: true, anchor }));
  keepPresses(hit, scope, "1");
  hit.addEventListener("click", (event) => {
    event.stopPropagation();
    toggleGroupActive(groupId);
    // A choice ends the moment early, so the rings go at the next frame unless the editor is open.
    shownUntil = 0;
  });

  selectors[uid] = { uid, groupId, dot, hit, rotateOverlay: div, pathColor, area };
  scope.add(() => delete selectors[uid]);
  scope.add(offerGroup(groupId));
  // Comes after the entry is made, so the count includes this ring: two rings announce 1, then 2.
  announce("velmora:o2p-selectors-ready", { count: Object.keys(selectors).length });
}

/** The colour of a path's line, or else of its inside. */
function colorOf(path: Element | null): string {
  // Takes the first computed paint that is a plain, not wholly transparent colour. A stroke of
  // "none" with a fill of "rgb(0, 0, 0)" gives the fill; "none" or a url(...) for both gives
  // UNCOLOURED.
  if (!path) return UNCOLOURED;
  const { stroke, fill } = getComputedStyle(path);
  return (
    [stroke, fill].find((paint) => /^(?:rgb|color)/.test(paint) && paint !== "rgba(0, 0, 0, 0)") ?? UNCOLOURED
  );
}

watchFrame("styles", ({ now }) => {
  const isShown = cueEditor.dslInspectorActive || now < shownUntil;
  for (const { area, groupId } of Object.values(selectors)) {
    area.classList.toggle("is-out-of-sight", !isShown);
    area.classList.toggle("is-active", isGroupActive(groupId));
    if (isShown) area.style.setProperty("--own", ownColor());
  }
});
onLabelled(addSelector);
onlyShowLabelsIf(({ uid }) => isInActiveGroup(uid));
publish({
  _o2pPathSelectors: selectors,
  /** Lets performers choose, for a moment. */
  showO2PSelectors() {
    // Calling again starts the time afresh and doesn't add to it: at 5000 the rings stay until
    // 8000.
    shownUntil = performance.now() + SHOWN_MS;
  },
});
