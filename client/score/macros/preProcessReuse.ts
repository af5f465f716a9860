import { publish } from "../../core/pageGlobals.ts";
import { renameReferences } from "../drawing/references.ts";
import { handleUseFolder, parseUsePlaceholder } from "./fragmentFolders.ts";
import { handleUse } from "./reuseBlocks.ts";

/** Replaces every "use(…)" placeholder under the root by the block or the file that it names. */
export function autoInjectUseBlocks(root: Element | null | undefined): void {
  const renamed: [string, string][] = [];
  for (const placeholder of root?.querySelectorAll('[id^="use("]') ?? []) {
    if (!(placeholder instanceof SVGGraphicsElement)) continue;
    // The folder's parameters may hold brackets of their own, which a block's name cannot.
    const folder = parseUsePlaceholder(placeholder.id);
    const block = /^use\(\s*([^)]+)\s*\)(?:@(\w+))?$/.exec(placeholder.id);
    const copy = folder
      ? handleUseFolder(folder, placeholder)
      : block && handleUse(block[2] ? `${block[1]}@${block[2]}` : block[1]!, placeholder, root);
    if (copy) renamed.push([placeholder.id, copy.id]);
  }
  if (root) renameReferences(root, renamed);
}

publish({ autoInjectUseBlocks });
