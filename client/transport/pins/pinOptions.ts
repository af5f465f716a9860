import type { CuePin } from "../../parser/ast.ts";
import { writtenUid, writtenUids } from "../../parser/cueId.ts";
import { drawnAs } from "../../score/drawnName.ts";
import { elementNear } from "../../score/elementNear.ts";
import { drawingOf } from "../../score/worldCoords.ts";
import type { PinRule } from "./pinRules.ts";

/** What may be written in a `pin(…)` besides its time. */
export type PinOptions = Partial<Omit<CuePin, "type" | "dur" | "release">>;

const DEFAULT_GLIDE_S = 0.5;

/** How the hold begins and where the element comes to rest. */
export function readManner({
  edge,
  engage,
  glide,
}: PinOptions): Pick<PinRule, "edge" | "engage" | "glideMs"> {
  const side = edge?.toLowerCase() || "playhead";
  const wish = engage?.toLowerCase();
  if (wish === "edge" && side !== "playhead") return { edge: side, engage: "edge", glideMs: 0 };
  const seconds = Number.isFinite(glide) ? Number(glide) : side === "playhead" ? 0 : DEFAULT_GLIDE_S;
  return { edge: side, engage: wish === "trailing" ? "trailing" : "middle", glideMs: seconds * 1000 };
}

let nextUid = 1;

/** The name by which release points call a pin; null when nothing names it and nothing has to. */
export function pinUidFor(element: Element, { uid, until }: PinOptions): string | null {
  const id = element.id.includes("(") ? null : element.id;
  const named = uid || writtenUid(element.id) || element.getAttribute("data-anim-uid") || id;
  return named || (until ? `pin-${(nextUid++).toString(36)}` : null);
}

/** The element that an `until:` names, in the drawing of the pin: by its id, its uid, or its name in the drawing program. */
export function findReleasePoint(pinned: Element, name: string): Element | null {
  const drawing = drawingOf(pinned);
  if (!drawing) return null;
  const byId = elementNear(pinned, name);
  if (byId && drawing.contains(byId)) return byId;
  // Names are whatever a composer has typed, so they are compared and never put into a selector.
  const find = (attribute: string, namesIn: (value: string) => readonly string[]) =>
    [...drawing.querySelectorAll(`[${attribute}]`)].find(
      (element) => element !== pinned && namesIn(element.getAttribute(attribute) ?? "").includes(name),
    ) ?? null;
  return (
    find("data-anim-uid", (value) => [value]) ?? find("data-velmora", writtenUids) ?? drawnAs(drawing, name)
  );
}
