import { onMessage, send } from "../../core/room.ts";
import { callOff, runAfter, type Timer } from "../../core/runAfter.ts";
import { makeScope, type Scope } from "../../core/scope.ts";
import { identity, ownColor } from "../../state/identity.ts";
import { onProject } from "../../state/projectLife.ts";
import { hexToRgb, keepColorInDark } from "../../ui/colors.ts";
import type { PointerPlace } from "../../ui/drag.ts";
import { setAttributes, svgElement } from "../../ui/svgElement.ts";
import { tellSwitched } from "../../ui/switches.ts";
import { handyUnitOfDrawing } from "../handyUnit.ts";
import type { Point } from "../scorePoints.ts";
import { layScoreSheet } from "../scoreSheet.ts";

/** Handy units of the score: a disk covers the same notes on every screen. */
const POINTER_RADIUS = 15;
const POINTER_OPACITY = 0.4;
const THROTTLE_MS = 50;
const DEFAULT_COLOR = "#64b4ff";

const { sheet, read } = layScoreSheet("pointer-share-overlay");
const ownDisk = svgElement("circle", { id: "local-pointer" });
/** The disks of others, by the names of their clients. */
const disks = new Map<string, SVGCircleElement>();

/** Lasts while this performer shows the others what they point at. */
let sharing: Scope | null = null;
let lastSent = 0;
/** Runs out once the pointer rests where the others have not seen it. */
let rest: Timer | undefined;

export const isPointerShareEnabled = (): boolean => sharing !== null;

export function togglePointerShare(): void {
  if (sharing) {
    sharing.dispose();
    sharing = null;
  } else {
    sharing = makeScope();
    const listening = { capture: true, passive: true, signal: sharing.signal };
    addEventListener("pointermove", point, listening);
    // Where a finger scrolls something, pointers are silent.
    addEventListener("touchmove", ({ touches }) => touches[0] && point(touches[0]), listening);
    sharing.add(() => {
      callOff(rest);
      ownDisk.remove();
      tell(null);
    });
  }
  tellSwitched();
}

function point(pointer: PointerPlace): void {
  const place = read()?.at(pointer);
  if (!place) return;
  moveDisk(ownDisk, place, ownColor(DEFAULT_COLOR));
  if (!ownDisk.isConnected) sheet.append(ownDisk);
  callOff(rest);
  if (performance.now() - lastSent >= THROTTLE_MS) tell(place);
  else rest = runAfter(THROTTLE_MS, () => tell(place));
}

/** Null when this performer no longer points at anything. */
function tell(place: Point | null): void {
  lastSent = performance.now();
  const { x, y } = place ?? { x: null, y: null };
  const clientName = identity.localClientName ?? "";
  send("pointer_position", { x, y, clientName, clientColor: ownColor(DEFAULT_COLOR) });
}

/** The others see this colour, too. */
export function tintWhileSharing(button: HTMLElement): void {
  const tint = sharing && hexToRgb(ownColor(DEFAULT_COLOR));
  button.style.background = tint ? `rgba(${tint.r}, ${tint.g}, ${tint.b}, 0.3)` : "";
}

onMessage("pointer_position", ({ x, y, clientName, clientColor }) => {
  if (clientName === identity.localClientName) return;
  if (x === null || y === null) return forget(clientName);
  const disk = disks.get(clientName) ?? svgElement("circle");
  moveDisk(disk, { x, y }, clientColor || DEFAULT_COLOR);
  if (disks.has(clientName)) return;
  disks.set(clientName, disk);
  sheet.append(disk);
});

function moveDisk(disk: SVGCircleElement, { x, y }: Point, color: string): void {
  setAttributes(disk, {
    cx: x,
    cy: y,
    r: POINTER_RADIUS * handyUnitOfDrawing(),
    fill: color,
    "fill-opacity": POINTER_OPACITY,
  });
  keepColorInDark(disk, color);
}

function forget(clientName: string): void {
  disks.get(clientName)?.remove();
  disks.delete(clientName);
}

// Whoever has lost the connection does not say that they have gone.
onMessage("client_list", ({ clients }) => {
  const present = new Set(clients.map(({ name }) => name));
  for (const name of disks.keys()) if (!present.has(name)) forget(name);
});
// A device that comes back at once has never been missed.
addEventListener("pagehide", () => sharing && tell(null));

onProject("opening", () => {
  for (const name of disks.keys()) forget(name);
  if (sharing) tell(null);
});
