import { preProcessDrag } from "../dragging.ts";
import { preloadUseFolders } from "./fragmentFolders.ts";
import { propagate } from "./preProcessPropagate.ts";
import { autoInjectUseBlocks } from "./preProcessReuse.ts";
import { registerReuseBlocks } from "./reuseBlocks.ts";

/** Turns a mounted drawing into what its scans read: templates handed out, blocks put in place, draggable shapes marked. */
export async function expandDrawing(root: Element): Promise<void> {
  propagate(root);
  registerReuseBlocks(root);
  await preloadUseFolders(root);
  autoInjectUseBlocks(root);
  // Blocks of other pages and fragments bring templates of their own.
  expandHere(root);
}

/** Expands what refers to no block, for which nothing has to be fetched. */
export function expandHere(root: Element): void {
  propagate(root);
  preProcessDrag(root);
}
