import { publish, publishState } from "../../core/pageGlobals.ts";
import { readDrawingFile } from "../../files/drawingFile.ts";
import { fetchToShow } from "../../files/keptFiles.ts";
import type { CueValue } from "../../parser/ast.ts";
import { parseUseDirective } from "../../parser/parseCue.ts";
import { project } from "../../state/project.ts";
import { onProject } from "../../state/projectLife.ts";
import { boxOf } from "../boxes/boxOf.ts";
import { copyFor, makePortable, type PortablePart } from "../drawing/portablePart.ts";
import { prepareDrawing } from "../drawing/prepareDrawing.ts";
import { parseScore } from "../parseScore.ts";
import { noteProblem } from "../problems.ts";
import { resetFragmentCursors, resolveFolderIndex } from "./fragmentIndex.ts";
import { uniqueReuseId } from "./reuseBlocks.ts";

/** What "use(path:FOLDER, index:…)" asks for. */
export interface UseFolderSpec {
  readonly folder: string;
  readonly index?: CueValue;
  /** Accepted after "@", and without effect: a fragment always fills its placeholder. */
  readonly placement: string;
}

interface FolderFragment {
  readonly file: string;
  readonly text: string;
  readonly root: SVGSVGElement;
  readonly needs: PortablePart<SVGSVGElement>["needs"];
}

type Registry = Record<string, readonly FolderFragment[]>;

let folders: Registry = Object.create(null);

/** Reads a placeholder's id; null when it names a block and not a folder. */
export function parseUsePlaceholder(id: string): UseFolderSpec | null {
  const at = id.indexOf("@");
  const directive = parseUseDirective(at < 0 ? id : id.slice(0, at));
  const params = new Map(directive?.args.map(({ type, value }) => [type, value]));
  if (!params.has("path")) return null;
  return {
    folder: String(params.get("path")),
    index: params.get("index"),
    placement: at < 0 ? "" : id.slice(at + 1).trim(),
  };
}

/** Reads every folder that the drawing's placeholders name, so that the injection need not wait. */
export async function preloadUseFolders(
  root: Element | null | undefined,
  projectName = project.currentProject,
): Promise<void> {
  if (!root || !projectName) return;
  const named = Array.from(
    root.querySelectorAll('[id^="use("]'),
    ({ id }) => parseUsePlaceholder(id)?.folder,
  );
  // A project opened meanwhile starts a registry of its own.
  const registry = folders;
  const missing = new Set(named.filter((folder) => folder !== undefined && !registry[folder]));
  await Promise.all(
    [...missing].map(async (folder) => {
      const fragments = await readFolder(projectName, folder!);
      if (fragments) registry[folder!] = fragments;
    }),
  );
}

/** To be called when a file of the folder may have been saved, have come or have gone. Answers whether it shows others now. */
export async function rereadUseFolder(folder: string): Promise<boolean> {
  const registry = folders;
  const before = registry[folder];
  // Nobody could read it until now.
  if (!before) return true;
  const now = await readFolder(project.currentProject ?? "", folder, before);
  if (!now) return false;
  registry[folder] = now;
  return now.length !== before.length || now.some(({ text }, at) => text !== before[at]!.text);
}

/** Whether the drawing shows something of the folder, or would if there were anything in it. */
export function usesFolder(drawing: Element, folder: string): boolean {
  return [...drawing.querySelectorAll('[data-use-folder], [id^="use("]')].some(
    (each) => (each.getAttribute("data-use-folder") ?? parseUsePlaceholder(each.id)?.folder) === folder,
  );
}

/** Replaces a placeholder by one file of its folder, scaled into the placeholder's box. */
export function handleUseFolder(spec: UseFolderSpec, placeholder: SVGGraphicsElement): SVGSVGElement | null {
  const fragments = folders[spec.folder];
  if (!fragments?.length) {
    console.warn(`[use] folder "${spec.folder}" is empty or was not preloaded`);
    const problem = `there is no drawing in the folder blocks/${spec.folder} of the project.`;
    noteProblem(placeholder.id, problem, undefined, () => placeholder.isConnected);
    return null;
  }
  if (!placeholder.parentNode) return null;
  const index = resolveFolderIndex(spec.index, fragments.length, spec.folder);
  const { file, root, needs } = fragments[index]!;
  const copy = copyFor(placeholder, { template: root, needs });
  const box = boxOf(placeholder);
  for (const side of ["x", "y", "width", "height"] as const) copy.setAttribute(side, String(box[side]));
  copy.setAttribute("data-use-folder", spec.folder);
  copy.setAttribute("data-use-file", file);
  copy.id = uniqueReuseId(`usefrag-${spec.folder.replace(/[^\w-]/g, "-")}`);
  placeholder.replaceWith(copy);
  console.log(`[use] blocks/${spec.folder}[${index}] → ${file}`);
  return copy;
}

/** Forgets all folders and where their patterns stood: another project has folders of the same names. */
export function resetUseFolders(): void {
  folders = Object.create(null);
  resetFragmentCursors();
}

/** The folder's drawings in the order of their names; null when there are none to be had. One half saved is as it was `before`. */
async function readFolder(
  projectName: string,
  folder: string,
  before: readonly FolderFragment[] = [],
): Promise<FolderFragment[] | null> {
  const path = `${encodeURIComponent(projectName)}/`;
  let files: readonly unknown[];
  try {
    const response = await fetchToShow(`/api/block-list/${path}${encodeFolder(folder)}`);
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    const answer: unknown = await response.json();
    files =
      typeof answer === "object" && answer && "files" in answer && Array.isArray(answer.files)
        ? answer.files
        : [];
  } catch (error) {
    console.warn(`[use] could not list blocks/${folder}: ${error instanceof Error ? error.message : error}`);
    return null;
  }
  if (files.length === 0) {
    console.warn(`[use] no .svg files in blocks/${folder}`);
    return null;
  }
  const fragments: FolderFragment[] = [];
  for (const file of files.map(String)) {
    const address = `/scores/${path}blocks/${encodeFolder(folder)}/${encodeURIComponent(file)}`;
    const fragment = (await readFragment(file, address)) ?? before.find((each) => each.file === file);
    if (fragment) fragments.push(fragment);
  }
  console.log(`[use] blocks/${folder}: ${fragments.length} fragment(s)`);
  return fragments;
}

/** A file that cannot be read is left out, and the indices count the others. */
async function readFragment(file: string, address: string): Promise<FolderFragment | null> {
  try {
    const text = await readDrawingFile(address);
    const drawing = parseScore(text);
    await prepareDrawing(drawing, address);
    const { template: root, needs } = makePortable(drawing);
    return { file, text, root, needs };
  } catch {
    return null;
  }
}

/** Each step of the path as one encoded element, none of them leading out of the blocks folder. */
function encodeFolder(folder: string): string {
  const steps = folder.split("/");
  if (steps.some((step) => step === "." || step === "..")) throw new Error("the folder lies outside blocks/");
  return steps.map(encodeURIComponent).join("/");
}

onProject("opening", resetUseFolders);
publish({ preloadUseFolders });
publishState<{ useFolderRegistry: Registry }>({ useFolderRegistry: { get: () => folders } });
