import { hideElement, onVisibility } from "../../animation/visibility/visibility.ts";
import { watchLayout } from "../../core/frame.ts";
import { publishState } from "../../core/pageGlobals.ts";
import type { Scope } from "../../core/scope.ts";
import { announce } from "../../core/windowEvents.ts";
import { writtenUid } from "../../parser/cueId.ts";
import { boxOf } from "../../score/boxes/boxOf.ts";
import { displacementOf, handleDragSync, tellDragged } from "../../score/dragging.ts";
import { DRAG_AREA } from "../../score/dragToken.ts";
import { onMoved } from "../../score/movedElements.ts";
import { screenMatrix } from "../../score/svgCoords.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { readBarInsets } from "../../ui/barInsets.ts";
import { watchDrag } from "../../ui/drag.ts";
import { element } from "../../ui/element.ts";
import { setAttributes, svgElement } from "../../ui/svgElement.ts";
import { copyPanel } from "./copyPanel.ts";

/**
 * A panel that performers move by hand lies beneath the areas over the score. While it is shown, a copy takes its
 * place above everything, and stands still on the screen while the score moves on.
 */
interface PopupOverlay {
  readonly uid: string;
  readonly panel: SVGGraphicsElement;
  readonly container: HTMLElement;
  readonly copy: SVGSVGElement;
  readonly scope: Scope;
}

/** The panel in the drawing whose copy is seen. It keeps its own style, by which others know whether it is shown. */
const LIFTED = "data-velmora-lifted";
/** The size of a panel that is drawn empty, in px. */
const USUAL_SIZE = { width: 320, height: 240 };

const overlays = new Map<string, PopupOverlay>();

function toggleOverlay(uid: string, isVisible: boolean, panel: Element | null): void {
  if (!isVisible) overlays.get(uid)?.scope.dispose();
  else if (!overlays.has(uid) && panel instanceof SVGGraphicsElement && isSimplePanel(panel))
    createOverlay(panel, uid);
}

/** Whether a panel is moved by an area over it, without faders or groups, and with no control but one that closes it. */
function isSimplePanel(panel: Element): boolean {
  if (!panel.hasAttribute(DRAG_AREA) || /drag-click\s*:/.test(cueTextOf(panel))) return false;
  const texts = Array.from(panel.querySelectorAll("[id], [data-velmora]"), cueTextOf);
  const controls = texts.filter((text) => text.includes("ui("));
  return (
    !texts.some((text) => text.includes("o2p(") || text.includes("group:")) &&
    controls.length <= 1 &&
    controls.every((text) => text.includes("action:toggle"))
  );
}

function cueTextOf(part: Element): string {
  return `${part.id} ${part.getAttribute("data-velmora") ?? ""}`;
}

function createOverlay(panel: SVGGraphicsElement, uid: string): void {
  if (!panel.ownerSVGElement) {
    console.warn(`[popupOverlay] No ownerSVGElement for uid=${uid}`);
    return;
  }
  const place = panel.hasAttribute("data-anchor-uid") ? inTheMiddle(panel) : panel.getBoundingClientRect();
  if (!place.width && !place.height) return;
  const scope = scopeOf(panel).child();
  const copy = svgElement("svg");
  const container = element("div", { class: "popup-overlay-container", "data-uid": uid }, copy);
  const overlay = { uid, panel, container, copy, scope };
  putAt(overlay, place);
  document.body.append(container);
  drawCopy(overlay);
  overlays.set(uid, overlay);
  scope.add(() => {
    container.remove();
    panel.removeAttribute(LIFTED);
    overlays.delete(uid);
  });

  const { signal } = scope;
  watchDrag(container, scope, (press) => {
    const { left, top } = container.getBoundingClientRect();
    return {
      move({ clientX, clientY }) {
        container.style.left = `${left + clientX - press.clientX}px`;
        container.style.top = `${top + clientY - press.clientY}px`;
        takeAlong(overlay);
      },
      end: () => tellDragged(panel),
    };
  });
  let isMoved = false;
  let isRedrawn = false;
  const look = () => {
    isMoved = true;
  };
  // A composer saves it while it is read.
  const leave = onMoved(({ element: part }) => {
    isRedrawn ||= part !== panel && (panel.contains(part) || !part.isConnected);
  });
  scope.add(leave);
  addEventListener("resize", look, { signal });
  document.addEventListener("scroll", look, { capture: true, passive: true, signal });
  scope.add(
    watchLayout(() => {
      // It may have stood on a page that was turned.
      if (!panel.isConnected) return scope.dispose;
      // By now the score has found its place in the new window.
      const place = isMoved ? placeAnew(overlay) : isRedrawn ? placeHere(overlay) : null;
      const draw = isRedrawn ? drawCopy : () => {};
      isMoved = false;
      isRedrawn = false;
      if (!place) return undefined;
      return () => {
        draw(overlay);
        putAt(overlay, place);
      };
    }),
  );
}

function drawCopy({ uid, panel, copy, scope: { signal } }: PopupOverlay): void {
  panel.removeAttribute(LIFTED);
  copy.replaceChildren();
  for (const closer of copyPanel(panel, copy)) {
    const close = (event: Event) => {
      event.preventDefault();
      event.stopPropagation();
      hideElement(uid);
    };
    closer.addEventListener("click", close, { signal });
  }
  panel.setAttribute(LIFTED, "");
}

function inTheMiddle(panel: SVGGraphicsElement): DOMRect {
  const drawn = boxOf(panel);
  const width = drawn.width || USUAL_SIZE.width;
  const height = drawn.height || USUAL_SIZE.height;
  return new DOMRect(
    Math.round((innerWidth - width) / 2),
    Math.round((innerHeight - height) / 2),
    width,
    height,
  );
}

function putAt({ panel, container, copy }: PopupOverlay, place: DOMRect): void {
  const { left, top, width, height } = inReach(place);
  const drawn = boxOf(panel);
  Object.assign(container.style, {
    position: "fixed",
    left: `${left}px`,
    top: `${top}px`,
    width: `${width}px`,
    height: `${height}px`,
  });
  setAttributes(copy, { width, height, viewBox: `${drawn.x} ${drawn.y} ${drawn.width} ${drawn.height}` });
}

/** Where the copy is in another window: on its panel, or where it was if the score has carried that out of sight. */
function placeAnew(overlay: PopupOverlay): DOMRect | null {
  const drawn = overlay.panel.getBoundingClientRect();
  const { left, top, right, bottom } = drawn;
  const isInSight = right > 0 && bottom > 0 && left < innerWidth && top < innerHeight;
  return isInSight && (drawn.width || drawn.height) ? drawn : placeHere(overlay);
}

/** Where the panel stands, as large as it is by now. */
function placeHere({ panel, container }: PopupOverlay): DOMRect | null {
  const { width, height } = panel.getBoundingClientRect();
  const { x, y } = container.getBoundingClientRect();
  return width || height ? new DOMRect(x, y, width, height) : null;
}

/** Keeps a panel in the window, between the bars: its button may be far away, and a device may be turned. */
function inReach({ x, y, width, height }: DOMRect): DOMRect {
  const { top, bottom } = readBarInsets();
  const within = (at: number, start: number, end: number) => Math.max(start, Math.min(at, end));
  return new DOMRect(
    within(x, 0, innerWidth - width),
    within(y, top, innerHeight - bottom - height),
    width,
    height,
  );
}

/** Moves the panel in the drawing to where its copy stands now, as if a hand had moved it there. */
function takeAlong({ uid, panel, container }: PopupOverlay): void {
  const toParent = screenMatrix(panel.parentElement)?.inverse();
  if (!toParent) return;
  const cornerOf = (part: Element) => {
    const { left, top } = part.getBoundingClientRect();
    return new DOMPoint(left, top).matrixTransform(toParent);
  };
  const [from, to, moved] = [cornerOf(panel), cornerOf(container), displacementOf(panel)];
  const place = { x: moved.x + to.x - from.x, y: moved.y + to.y - from.y };
  handleDragSync({ elementId: panel.id, ...place });
  announce("velmora:popup-moved", { uid, ...place });
}

function popupUids(): Set<string> {
  const panels = document.querySelectorAll('[data-velmora*="drag-html:1"], [id*="drag-html:1"]');
  return new Set(
    Array.from(panels, (panel) => writtenUid(panel.getAttribute("data-velmora") || panel.id) ?? []).flat(),
  );
}

onVisibility(({ uid, visible, element: panel }) => toggleOverlay(uid, visible, panel));
publishState({ _popupOverlayUids: { get: popupUids } });
