import { publish, publishState } from "../core/pageGlobals.ts";
import { geometry } from "../state/geometry.ts";

type PathVariants = Readonly<Record<string, readonly SVGPathElement[]>>;

let variants: PathVariants = {};

/** Groups the drawing's numbered paths: "path-3-1" and "path-3-2" are the variants of "path-3". */
export function storePathVariants(drawing: Element | null | undefined): void {
  const found: Record<string, SVGPathElement[]> = {};
  for (const path of drawing?.querySelectorAll<SVGPathElement>('path[id^="path-"]') ?? []) {
    const base = /^(path-\d+)-\d+$/.exec(path.id)?.[1];
    if (!base) continue;
    found[base] ??= [];
    found[base].push(path);
  }
  variants = found;
}

export function getPathVariants(base: string): readonly SVGPathElement[] {
  return variants[base] ?? [];
}

/**
 * Where the playhead line stands along the scroll axis, in px from the container's edge; null without either.
 * Elements are compared with it by their boxes, measured from the same edge.
 */
export function getPlayheadX(): number | null {
  const line = document.getElementById("playhead")?.getBoundingClientRect();
  const container = geometry.scoreContainer?.getBoundingClientRect();
  if (!line || !container) return null;
  return geometry.scrollMode === "vertical" ? line.top - container.top : line.left - container.left;
}

publish({ storePathVariants, getPlayheadX });
publishState<{ pathVariantsMap: PathVariants }>({ pathVariantsMap: { get: () => variants } });
