import { storage } from "../../core/storage.ts";
import { project } from "../../state/project.ts";
import { makeDraggable } from "../../ui/makeDraggable.ts";

/** Px from the window's upper left corner. */
interface Corner {
  readonly x: number;
  readonly y: number;
}

/** Px from the top: a toolbar must not cover the top bar. */
const HIGHEST = 60;

/** Lets a performer take a toolbar by its grip. Until then, it stands where the page has put it. */
export function makeMovable(toolbar: HTMLElement, grip: HTMLElement): void {
  const stay = () => {
    const { left: x, top: y } = toolbar.getBoundingClientRect();
    moveTo(toolbar, { x, y });
  };
  grip.addEventListener("pointerdown", stay);
  makeDraggable(toolbar, grip, stay);
}

/** Shows and hides a toolbar. It comes back where the performer has left it, also after a reload. */
export function showToolbar(toolbar: HTMLElement, isShown: boolean): void {
  if (isShown === !toolbar.hidden) return;
  const isMoved = toolbar.style.left !== "";
  if (!isShown && isMoved) storeCorner(toolbar.getBoundingClientRect());
  toolbar.hidden = !isShown;
  if (!isShown) return;
  const { left: x, top: y } = toolbar.getBoundingClientRect();
  const corner = isMoved ? { x, y } : storedCorner();
  if (corner) moveTo(toolbar, corner);
}

/** Moves a toolbar within the window: outside, nobody would reach the grip at its far end. */
function moveTo(toolbar: HTMLElement, { x, y }: Corner): void {
  toolbar.style.position = "fixed";
  const { width, height } = toolbar.getBoundingClientRect();
  toolbar.style.left = `${Math.max(0, Math.min(x, innerWidth - width))}px`;
  toolbar.style.top = `${Math.max(HIGHEST, Math.min(y, innerHeight - height))}px`;
}

const storageKey = () => `velmora-draw-toolbar-pos::${project.currentProject ?? "default"}`;

function storeCorner({ left: x, top: y, width }: DOMRect): void {
  if (x > 0 && y > 0 && width > 0) storage.set(storageKey(), JSON.stringify({ x, y }));
}

function storedCorner(): Corner | null {
  const stored = readJson(storage.get(storageKey()));
  if (typeof stored !== "object" || stored === null || !("x" in stored && "y" in stored)) return null;
  const { x, y } = stored;
  if (typeof x !== "number" || typeof y !== "number") return null;
  const isInReach = x > 0 && x < innerWidth - 100 && y >= HIGHEST && y < innerHeight - 50;
  return isInReach ? { x, y } : null;
}

function readJson(text: string | null): unknown {
  try {
    return JSON.parse(text ?? "null");
  } catch {
    return null;
  }
}
