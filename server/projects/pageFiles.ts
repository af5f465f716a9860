/** The pages of a project: SVG files in its folder "pages", each shown by the cue `page(<name>)`. */
import { mkdir, open } from "node:fs/promises";
import { listFolder } from "./listFolder.ts";
import type { ProjectPaths } from "./projectPaths.ts";
import { createFile } from "./replaceFile.ts";

/** In the drawing's user units. */
export interface PageSize {
  readonly width: number;
  readonly height: number;
}

const DEFAULT_SIZE: PageSize = { width: 1366, height: 1024 };

/** A long scroll background kept among the pages says nothing about the size of a page. */
const LONGEST_SHAPE = 6;

/** Their names in plain character-code order. */
export async function listPages({ resolveProjectFile }: ProjectPaths, project: string): Promise<string[]> {
  const listing = await listFolder(await resolveProjectFile(project, "pages"));
  const files = listing?.files.filter((name) => /\.svg$/i.test(name)) ?? [];
  return files.map((name) => name.slice(0, -4)).sort();
}

export function nextPageName(existing: readonly string[]): string {
  const taken = new Set(existing.map((name) => name.toLowerCase()));
  let number = 1;
  while (taken.has(`page${number}`)) number++;
  return `page${number}`;
}

/** Makes a blank page as large as the page `from`, or else as the project's pages, unless a size is given. */
export async function createPage(
  paths: ProjectPaths,
  project: string,
  page: string,
  wish: { readonly size: PageSize | null; readonly from: string | null },
): Promise<PageSize> {
  const sizeOfPage = async (name: string | null) =>
    name === null ? null : svgSizeOf(await paths.resolveProjectFile(project, `pages/${name}.svg`));
  const size =
    wish.size ??
    (await sizeOfPage(wish.from)) ??
    (await inheritedPageSize(await listPages(paths, project), sizeOfPage)) ??
    DEFAULT_SIZE;
  await mkdir(await paths.resolveProjectFile(project, "pages"), { recursive: true });
  await createFile(
    await paths.resolveProjectFile(project, `pages/${page}.svg`),
    blankPageSvg(page, size, new Date()),
  );
  return size;
}

/** The size of the page "home", or else the one that most pages have. */
async function inheritedPageSize(
  pages: readonly string[],
  sizeOfPage: (name: string) => Promise<PageSize | null>,
): Promise<PageSize | null> {
  const home = pages.find((name) => name.toLowerCase() === "home");
  const homeSize = home ? await sizeOfPage(home) : null;
  if (homeSize) return homeSize;
  const sizes = await Promise.all(pages.map(sizeOfPage));
  const counts = new Map<string, { size: PageSize; count: number }>();
  for (const size of sizes) {
    if (!size || Math.max(size.width / size.height, size.height / size.width) > LONGEST_SHAPE) continue;
    const key = `${size.width} ${size.height}`;
    counts.set(key, { size, count: (counts.get(key)?.count ?? 0) + 1 });
  }
  // The sort keeps the order of equal counts: the size met first wins a tie.
  return [...counts.values()].sort((a, b) => b.count - a.count)[0]?.size ?? null;
}

/** Null when the file cannot be read or does not say. */
async function svgSizeOf(file: string): Promise<PageSize | null> {
  const head = await readHead(file).catch(() => "");
  const viewBox = /viewBox\s*=\s*"-?[\d.]+[\s,]+-?[\d.]+[\s,]+([\d.]+)[\s,]+([\d.]+)\s*"/i.exec(head);
  const side = (name: string) => new RegExp(`\\s${name}\\s*=\\s*"([\\d.]+)(?:px)?"`, "i").exec(head)?.[1];
  const [width, height] = viewBox ? [viewBox[1], viewBox[2]] : [side("width"), side("height")];
  return readSize(width, height);
}

/** Two numbers above 0, also written as text. */
export function readSize(width: unknown, height: unknown): PageSize | null {
  const size = { width: Number(width), height: Number(height) };
  const isSize = Object.values(size).every((side) => side > 0 && Number.isFinite(side));
  return isSize ? size : null;
}

function blankPageSvg(name: string, { width, height }: PageSize, date: Date): string {
  const big = Math.round(Math.min(width, height) / 9);
  const small = Math.round(big / 5);
  // Two hyphens in a row would end the comment.
  const commented = name.replace(/-(?=-)/g, "- ");
  return `<?xml version="1.0" encoding="UTF-8"?>
<!-- Velmora page "${commented}", generated ${date.toISOString().slice(0, 10)}.
     Keep width/height/viewBox so it fills the view like the project's other pages.
     Draw on it in Inkscape; cue it with page(${commented}). -->
<svg xmlns="http://www.w3.org/2000/svg"
     xmlns:xlink="http://www.w3.org/1999/xlink"
     xmlns:inkscape="http://www.inkscape.org/namespaces/inkscape"
     width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">
  <g inkscape:groupmode="layer" inkscape:label="Layer 1" id="pg-${name}-layer1">
    <text id="pg-${name}-label" x="${width / 2}" y="${height / 2}" font-family="sans-serif" font-size="${big}" fill="#d0d0d0" text-anchor="middle" dominant-baseline="middle">${name}</text>
    <text id="pg-${name}-hint" x="${width / 2}" y="${Math.round(height / 2 + big)}" font-family="sans-serif" font-size="${small}" fill="#c0c0c0" text-anchor="middle">pages/${name}.svg · draw on it in Inkscape · cue it with page(${name})</text>
  </g>
</svg>
`;
}

/** The first 4000 characters, which are at most 16000 bytes. */
async function readHead(file: string): Promise<string> {
  const handle = await open(file);
  try {
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(16_000), 0, 16_000, 0);
    return buffer.toString("utf8", 0, bytesRead).slice(0, 4000);
  } finally {
    await handle.close();
  }
}
