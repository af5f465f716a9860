import { reasonOf } from "../../core/askServer.ts";
import { saveFile } from "../../ui/saveFile.ts";
import { importItems } from "./itemEdits.ts";
import { openItems } from "./openItems.ts";

/** The composition's items. What is a performer's own never leaves the device. */
export function exportData() {
  const { project, items } = openItems();
  return { version: 1, exportedAt: Date.now(), project, items };
}

/** What a performer has to know of a file with so many items. */
export function describeExport({ length }: readonly unknown[]): string {
  const told = `${length} ${length === 1 ? "item" : "items"} of the composition exported.`;
  return openItems().userItems.length > 0 ? `${told} What is yours alone stays on this device.` : told;
}

export function offerDownload(fileName: string, content: object): void {
  saveFile(fileName, new Blob([JSON.stringify(content, null, 2)], { type: "application/json" }));
}

/** Said of a file that holds none. */
export const NO_ITEMS = "no items array found";

/** A file's items, or why there are none. */
export function readFile(text: string): { items: readonly unknown[] } | { problem: string } {
  try {
    const data: unknown = JSON.parse(text);
    if (hasItems(data)) return data;
    return { problem: NO_ITEMS };
  } catch (error) {
    return { problem: reasonOf(error) };
  }
}

/** Answers false for what holds no items. */
export function importData(data: unknown, options?: { merge?: boolean }): boolean {
  if (!hasItems(data)) {
    console.warn("[controlShared] Invalid import data");
    return false;
  }
  importItems(data.items, options);
  return true;
}

function hasItems(data: unknown): data is { items: readonly unknown[] } {
  return typeof data === "object" && data !== null && "items" in data && Array.isArray(data.items);
}
