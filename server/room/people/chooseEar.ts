import type { Member } from "./company.ts";

/** A device that has told nothing for so long has stopped listening. */
const SILENT_MS = 1000;

/** Several devices may listen. One of them hears for all, as long as it goes on. */
export function chooseEar() {
  let ear: { readonly member: Member; readonly at: number } | null = null;
  return (from: Member): boolean => {
    const now = performance.now();
    const isOthers = ear !== null && ear.member !== from && now - ear.at < SILENT_MS;
    if (!isOthers) ear = { member: from, at: now };
    return !isOthers;
  };
}
