import { publish, publishState } from "../../core/pageGlobals.ts";
import { scoreDrawing } from "../../state/geometry.ts";
import { onProject } from "../../state/projectLife.ts";

/** For project scripts: the lines that a score draws in several variants, `path-3-1` and `path-3-2` as "path-3". */
type Variants = Readonly<Record<string, readonly SVGPathElement[]>>;

const VARIANT = /^(path-\d+)-\d+$/;

let variants: Variants = {};

/** Forgets those of any drawing before. */
export function storePathVariants(drawing?: Element | null): void {
  const found: Record<string, SVGPathElement[]> = {};
  for (const path of drawing?.querySelectorAll<SVGPathElement>("path[id^='path-']") ?? []) {
    const name = VARIANT.exec(path.id)?.[1];
    if (name) found[name] = [...(found[name] ?? []), path];
  }
  variants = found;
}

/** In the order of the drawing. */
export function getPathVariants(name: string): readonly SVGPathElement[] {
  return Object.hasOwn(variants, name) ? variants[name]! : [];
}

onProject("opening", () => storePathVariants());
onProject("drawn", () => storePathVariants(scoreDrawing()));
publish({ storePathVariants, getPathVariants });
publishState<{ pathVariantsMap: Variants }>({ pathVariantsMap: { get: () => variants } });
