import { whyNoNewName } from "../../../common/projectName.ts";

/** A file chosen for import, with its path as the browser tells it. */
export interface ChosenFile<F> {
  /** "Piece/pages/home.svg" from a folder, "home.svg" when chosen alone. */
  readonly path: string;
  readonly file: F;
}

export type ImportPlan<F> =
  | {
      readonly kind: "ready";
      readonly name: string;
      readonly uploads: readonly ChosenFile<F>[];
    }
  | { readonly kind: "refused"; readonly reason: string };

/**
 * Turns the chosen files into a project: its name and where each file goes. Files that systems hide are left
 * behind. A single drawing of any name becomes the score.
 */
export function planImport<F>(chosen: readonly ChosenFile<F>[]): ImportPlan<F> {
  const visible = chosen.filter(({ path }) => !path.split("/").some((part) => part.startsWith(".")));
  const folder = commonFolder(visible.map(({ path }) => path));
  const uploads = visible.map(({ path, file }) => ({
    path: folder ? path.slice(folder.length + 1) : path,
    file,
  }));
  if (uploads.length === 0) return refused("There is nothing in this folder to import.");
  // Told before anything is sent: half a project helps nobody.
  for (const { path } of uploads) {
    const problem = path.split("/").map(whyNoNewName).find(Boolean);
    if (problem) return refused(`${path}: ${problem}`);
  }

  const drawings = uploads.filter(({ path }) => /^[^/]+\.svg$/i.test(path));
  const only = drawings[0];
  const name = folder || (only?.path ?? uploads[0]!.path).replace(/\.[^.]*$/, "");
  const hasScore = drawings.some(({ path }) => /^score.*\.svg$/.test(path));
  if (hasScore) return { kind: "ready", name, uploads };
  if (drawings.length > 1)
    return refused(
      "There are several drawings here. Name the one that is the score “score.svg”, then import again.",
    );
  if (!only && !uploads.some(({ path }) => /^pages\/[^/]+\.svg$/i.test(path)))
    return refused(whyNoDrawing(uploads.map(({ path }) => path)));
  return {
    kind: "ready",
    name,
    uploads: uploads.map((upload) => (upload === only ? { ...upload, path: "score.svg" } : upload)),
  };
}

/** What lies in these folders of a piece is no score. */
const WITHIN_A_PIECE = ["audio", "blocks", "extensions", "images", "texts", "versions", "video"];

function whyNoDrawing(paths: readonly string[]): string {
  const packed = paths.find((path) => /\.(zip|7z|rar|tar|t?gz)$/i.test(path));
  if (packed) return `Unpack “${packed}” first, then choose the folder that comes out of it.`;
  const folders = paths.flatMap((path) => /^([^/]+)\/(?:pages\/)?[^/]+\.svg$/i.exec(path)?.[1] ?? []);
  const pieces = [...new Set(folders)].filter((name) => !WITHIN_A_PIECE.includes(name));
  if (pieces.length === 1) return `The piece is the folder “${pieces[0]}” in this one: choose that.`;
  if (pieces.length > 1)
    return `There are several pieces here. Choose the folder of one: ${pieces.map((name) => `“${name}”`).join(", ")}.`;
  return "There is no drawing here. A score is an SVG file.";
}

function refused(reason: string): { kind: "refused"; reason: string } {
  return { kind: "refused", reason };
}

/** The one folder that all paths begin with; empty when they have none in common. */
function commonFolder(paths: readonly string[]): string {
  const first = paths[0]?.split("/")[0] ?? "";
  return paths.every((path) => path.startsWith(`${first}/`)) ? first : "";
}
