import { offerDownload, readFile } from "../presets/items/exchangeFiles.ts";
import { project } from "../state/project.ts";
import { type Annotation, annotations } from "./annotations.ts";
import { isListItem } from "./lists/listItem.ts";

/** Offers everything that is written on the score as a file. */
export function exportAnnotationsJSON(): void {
  const name = project.currentProject ?? "export";
  offerDownload(`annotations_${name}.json`, { version: 1, items: annotations.items() });
}

/** Adds what an exported file holds; an item that is there already takes the file's form. Answers how many there were. */
export async function importAnnotationsJSON(file: Blob): Promise<number> {
  const read = readFile(await file.text());
  if ("problem" in read) {
    console.error("[annotations] import failed", read.problem);
    return 0;
  }
  const items = read.items.filter(isListItem);
  annotations.batch(() => {
    // What another page has written into its list is taken at its word.
    for (const item of items) annotations.put(item as Annotation);
  });
  console.log("[annotations] imported", items.length, "annotations");
  return items.length;
}
