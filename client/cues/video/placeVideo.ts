import { watchLayout } from "../../core/frame.ts";
import type { Scope } from "../../core/scope.ts";
import { screenMatrix } from "../../score/svgCoords.ts";
import { isOnScore } from "../../score/worldCoords.ts";
import { geometry, scoreDrawing } from "../../state/geometry.ts";
import { transport } from "../../state/transport.ts";
import { readBarInsets } from "../../ui/barInsets.ts";
import type { VideoParams } from "./videoParams.ts";

/** Where a video stands that has nothing to stand on: px from the corner of what holds it. */
const NOWHERE = new DOMPoint(100, 100);

/** Keeps the video where it belongs on the page until the scope ends. It came as the playhead was at `x`, in world units. */
export function placeVideo(
  video: HTMLVideoElement,
  params: VideoParams,
  base: Element | null,
  x: number,
  scope: Scope,
): void {
  const { location, isFullscreen, isCentred, isBehind, width, height } = params;
  const scrolls = location === "scroll";
  const stage = document.getElementById("scrollStage");
  const container = document.getElementById("scoreContainer");
  const carrier = scrolls && !isCentred && !isFullscreen ? stage : null;
  const host = carrier ?? (scrolls || isBehind ? container : null) ?? modalHost(location);
  video.style.position = location === "fixed" || isFullscreen ? "fixed" : "absolute";
  // The score is drawn after what comes first, and so over it.
  if (isBehind) host.prepend(video);
  else host.append(video);

  if (isFullscreen) {
    video.classList.add("is-full");
    return;
  }
  setSize(video, width, height);
  if (isCentred || location === "fixed") video.classList.add("is-centred");
  else if (carrier) carryWithScore(video, params, base, carrier, scope);
  else standOnScreen(video, params, base, { container: scrolls ? container : null, x, scope });
}

/** What holds a film that lies over everything else. */
export function modalHost(location: VideoParams["location"]): HTMLElement {
  return (location !== "fixed" && document.getElementById("videoLayer")) || document.body;
}

/** The video is as large as a part of the drawing, and stays on it at any zoom. */
function carryWithScore(
  video: HTMLVideoElement,
  { width, height, offsetX, offsetY, follows }: VideoParams,
  base: Element | null,
  stage: HTMLElement,
  scope: Scope,
): void {
  const drawing = scoreDrawing();
  const atFirst = drawingToStage(drawing, stage) ?? new DOMMatrix();
  const findSpot = (toStage: DOMMatrix): DOMPoint => {
    const centre = base ? centreOf(base).matrixTransform(screenToStage(stage)) : NOWHERE;
    const { x, y } = centre.matrixTransform(toStage.inverse());
    return new DOMPoint(x + offsetX / atFirst.a, y + offsetY / atFirst.d);
  };
  /** In the drawing's own units. */
  let spot = findSpot(atFirst);
  const put = (toStage: DOMMatrix) => {
    setSize(video, width * toStage.a, height * toStage.a);
    setCentre(video, spot.matrixTransform(toStage), width * toStage.a, height * toStage.a);
  };
  put(atFirst);
  if (!drawing) return;

  // Told before the drawing is painted in its new size.
  const observer = new ResizeObserver(() => {
    const toStage = drawingToStage(drawing, stage);
    if (toStage) put(toStage);
  });
  observer.observe(drawing);
  scope.add(() => observer.disconnect());
  if (!follows || !base) return;
  scope.add(
    watchLayout(() => {
      const toStage = isShown(base) ? drawingToStage(drawing, stage) : null;
      if (!toStage) return undefined;
      const next = findSpot(toStage);
      if (next.x === spot.x && next.y === spot.y) return undefined;
      return () => {
        spot = next;
        put(toStage);
      };
    }),
  );
}

/** Puts a film into the window, or into a container that scrolls beneath it. Places are in px. */
function standOnScreen(
  video: HTMLVideoElement,
  { width, height, offsetX, offsetY, follows }: VideoParams,
  base: Element | null,
  { container, x: playhead, scope }: { container: HTMLElement | null; x: number; scope: Scope },
): void {
  const findCentre = container ? centreOf : (shape: Element) => centreThen(shape, playhead);
  const put = () => {
    const { x, y } = base ? findCentre(base) : NOWHERE;
    const { left = 0, top = 0 } = (base && container?.getBoundingClientRect()) || {};
    const { scrollLeft = 0, scrollTop = 0 } = (base && container) || {};
    const place = new DOMPoint(x - left + scrollLeft + offsetX, y - top + scrollTop + offsetY);
    if (!container) place.y = aboveControls(place.y, height);
    return () => setCentre(video, place, width, height);
  };
  put()();
  if (!container || !base) return;
  container.addEventListener("scroll", () => put()(), { signal: scope.signal });
  if (follows) scope.add(watchLayout(() => (isShown(base) ? put() : undefined)));
}

/** Keeps a film above the buttons that stop the score, also on a low phone. */
function aboveControls(y: number, height: number): number {
  const { top, bottom } = readBarInsets();
  const lowest = innerHeight - bottom - height / 2;
  return bottom > 0 && lowest - height / 2 >= top ? Math.min(y, lowest) : y;
}

function setSize(video: HTMLVideoElement, width: number, height: number): void {
  video.width = Math.round(width);
  video.height = Math.round(height);
  video.style.width = `${width}px`;
  video.style.height = `${height}px`;
}

function setCentre(video: HTMLVideoElement, { x, y }: DOMPoint, width: number, height: number): void {
  video.style.left = `${x - width / 2}px`;
  video.style.top = `${y - height / 2}px`;
}

function centreOf(element: Element): DOMPoint {
  const { left, top, width, height } = element.getBoundingClientRect();
  return new DOMPoint(left + width / 2, top + height / 2);
}

/** Where it stood on this screen as the playhead was at `x`: there the others have seen the film come. */
function centreThen(element: Element, x: number): DOMPoint {
  const centre = centreOf(element);
  const gone = isOnScore(element) ? (transport.playheadX - x) * (geometry.localScale ?? 0) : 0;
  if (geometry.scrollMode === "vertical") centre.y += gone;
  else centre.x += gone;
  return centre;
}

function isShown(element: Element): boolean {
  return element.isConnected && element.getClientRects().length > 0;
}

function screenToStage(stage: HTMLElement): DOMMatrix {
  const { left, top, width, height } = stage.getBoundingClientRect();
  const [across, down] = [width / stage.offsetWidth || 1, height / stage.offsetHeight || 1];
  return new DOMMatrix().scale(1 / across, 1 / down).translate(-left, -top);
}

/** Null while the drawing is not shown. */
function drawingToStage(drawing: SVGSVGElement | null, stage: HTMLElement): DOMMatrix | null {
  const toScreen = screenMatrix(drawing);
  return toScreen?.a ? screenToStage(stage).multiply(toScreen) : null;
}
