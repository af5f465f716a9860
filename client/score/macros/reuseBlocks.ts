import { randomSuffix } from "../../../common/randomSuffix.ts";
import { seededRandom, seedOf } from "../../../common/seededRandom.ts";
import { publish, publishState } from "../../core/pageGlobals.ts";
import { readDrawingFile } from "../../files/drawingFile.ts";
import { fetchToShow } from "../../files/keptFiles.ts";
import { getPagesBase, svgNamesIn } from "../../files/pageFiles.ts";
import { onProject } from "../../state/projectLife.ts";
import { copyFor, makePortable, originalOf, type PortablePart } from "../drawing/portablePart.ts";
import { prepareDrawing } from "../drawing/prepareDrawing.ts";
import { parseScore } from "../parseScore.ts";
import { noteProblem } from "../problems.ts";
import { alignCloneAtPlaceholder_TopLeft } from "./blockPlacement.ts";
import { notePageNames } from "./pageNames.ts";

/** A group drawn once, as "reuse(NAME)", and shown wherever a drawing says "use(NAME)". */
export interface ReuseBlock extends PortablePart<SVGGElement> {
  /** The transform with which the block was drawn. */
  readonly sourceTransform: string;
}

/** Marks a block of a page with the address of that. */
const SOURCE = "data-reuse-source";

type Registry = Record<string, ReuseBlock>;

let blocks: Registry = Object.create(null);
/** By the address of a page, its blocks as they stand there, by their names. */
const written = new Map<string, ReadonlyMap<string, string>>();
/** By drawing, the names of the blocks that it asks for, whether they are there or not. */
const used = new WeakMap<Element, Set<string>>();

/** Registers every block that is drawn under the root; of two with one name the later one counts. */
export function registerReuseBlocks(root: Element | null | undefined): void {
  for (const { name, block } of blocksIn(root)) {
    blocks[name] = block;
    console.log(`[reuse] ✓ registered "${name}" (origin="${block.sourceTransform}")`);
  }
}

/** Registers the blocks of every page of the project, so that a block drawn on one page serves them all. */
export async function preloadReuseBlocksFromPages(pagesUrl?: string): Promise<void> {
  const base = getPagesBase(pagesUrl);
  try {
    const listing = await fetchToShow(base);
    if (!listing.ok) {
      console.warn(`[reuse] ⚠ Cannot read directory index at ${base} (HTTP ${listing.status}).`);
      return;
    }
    const files = svgNamesIn(await listing.text()).filter((name) => name && !/^[.?]/.test(name));
    if (files.length === 0) {
      console.log(`[reuse] no .svg files in ${base}`);
      return;
    }
    console.log("[reuse] page files:", files);
    const pages = await Promise.all(
      files.map((file) => {
        const address = base + encodeURIComponent(file);
        return readPageBlocks(address).catch((error) => {
          console.warn(`[reuse] ❌ error reading ${address}:`, error);
          return [];
        });
      }),
    );
    // In the order of the listing, so that every screen agrees on a name that two pages give.
    pages.forEach((found, index) => {
      for (const { name, block } of found) {
        blocks[name] = block;
        console.log(`[reuse] + "${name}" from ${files[index]}`);
      }
    });
    console.log("[reuse] ✓ preload complete. blocks:", Object.keys(blocks));
  } catch (error) {
    console.warn("[reuse] ❌ preloadReuseBlocksFromPages() failed:", error);
  }
}

/** Reads the blocks of a page that has been saved. Answers the names of those that are others by now. */
export async function rereadPageBlocks(address: string): Promise<readonly string[]> {
  const before = written.get(address) ?? new Map<string, string>();
  const found = await readPageBlocks(address);
  const now = written.get(address) ?? new Map<string, string>();
  const changed = [...new Set([...before.keys(), ...now.keys()])].filter(
    (name) => before.get(name) !== now.get(name),
  );
  for (const name of changed) {
    // A drawing's own block goes before those of pages.
    if (blocks[name] && !blocks[name].template.hasAttribute(SOURCE)) continue;
    const block = found.findLast((each) => each.name === name)?.block;
    if (block) blocks[name] = block;
    else delete blocks[name];
  }
  return changed;
}

/** Has later copies of a block hold another cue text for one of its elements. */
export function rewriteInBlocks(drawn: Element, cue: string): void {
  for (const { template } of Object.values(blocks))
    for (const part of [template, ...template.querySelectorAll("*")])
      if (originalOf(part) === drawn) part.setAttribute("data-velmora", cue);
}

export function usesBlock(drawing: Element, names: readonly string[]): boolean {
  return names.some((name) => used.get(drawing)?.has(name));
}

/**
 * Replaces a placeholder by a copy of a block: where the block was drawn, or, for "NAME@self", fitted into the
 * placeholder. Without such a block the placeholder goes.
 */
export function handleUse(
  raw: string,
  placeholder: SVGGraphicsElement | null | undefined,
  scopeSvg?: Element | null,
): SVGGElement | null {
  const drawing = placeholder && (scopeSvg ?? placeholder.ownerSVGElement);
  if (!drawing) return null;
  const [name = "", ...placement] = raw.split("@");
  used.set(drawing, (used.get(drawing) ?? new Set()).add(name.trim()));
  const block = blocks[name.trim()];
  if (!block) {
    console.warn(`[reuse] missing block "${name.trim()}"`);
    const problem = `use(${name.trim()}) shows nothing: no group is called “reuse(${name.trim()})”.`;
    noteProblem(`use(${name.trim()})`, problem, undefined, () => drawing.isConnected);
    placeholder.remove();
    return null;
  }
  if (!placeholder.parentNode) return null;
  const copy = copyFor(placeholder, block);
  // A copy of a copy does not pile up endings.
  copy.id = uniqueReuseId((copy.id || `reuse(${name.trim()})`).replace(/__[a-z0-9]+$/i, ""));
  placeholder.before(copy);
  copy.removeAttribute("transform");
  if (placement.join("@").trim() === "self") alignCloneAtPlaceholder_TopLeft(copy, placeholder);
  else if (block.sourceTransform) copy.setAttribute("transform", block.sourceTransform);
  placeholder.remove();
  return copy;
}

/** Screens know each other's shapes by their ids, so the id is the same on all of them. */
export function uniqueReuseId(base: string): string {
  const random = seededRandom(seedOf(base));
  let id: string;
  do id = `${base}__${randomSuffix(random)}`;
  while (document.getElementById(id));
  return id;
}

async function readPageBlocks(address: string): Promise<ReturnType<typeof blocksIn>> {
  const text = await readDrawingFile(address);
  notePageNames(address, text);
  // Most pages hold no block, and a large one takes long to parse. Its name may be spelt `reuse_menu_`.
  const drawing = text.includes("reuse") ? parseScore(text) : null;
  written.set(
    address,
    new Map(definitionsIn(drawing).map(({ name, definition }) => [name, definition.outerHTML])),
  );
  if (!drawing) return [];
  await prepareDrawing(drawing, address);
  const found = blocksIn(drawing);
  for (const { block } of found) block.template.setAttribute(SOURCE, address);
  return found;
}

function blocksIn(root: Element | null | undefined): { name: string; block: ReuseBlock }[] {
  return definitionsIn(root).map(({ name, definition }) => {
    const sourceTransform = definition.getAttribute("transform") ?? "";
    return { name, block: { ...makePortable(definition), sourceTransform } };
  });
}

function definitionsIn(root: Element | null | undefined): { name: string; definition: SVGGElement }[] {
  const definitions = root?.querySelectorAll<SVGGElement>('g[id^="reuse("]') ?? [];
  return [...definitions].flatMap((definition) => {
    // Drawing programs number the ids of what they duplicate: "reuse(menu)-3".
    const name = /^reuse\(\s*([^)]+)\s*\)(?:-\d+)?$/.exec(definition.id)?.[1]?.trim();
    return name ? [{ name, definition }] : [];
  });
}

/** Another piece has blocks of the same names. */
onProject("opening", () => {
  blocks = Object.create(null);
  written.clear();
});

publish({ registerReuseBlocks, preloadReuseBlocksFromPages, handleUse });
publishState<{ reuseRegistry: Registry }>({ reuseRegistry: { get: () => blocks } });
