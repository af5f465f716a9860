import type { Member } from "./company.ts";

/** A device that has told nothing for so long has stopped listening. */
const SILENT_MS = 1000;

/** Several devices may listen. One of them hears for all that have its project open, as long as it goes on. */
export function chooseEar() {
  const ears = new Map<string | null, { readonly member: Member; readonly at: number }>();
  return (from: Member): boolean => {
    const ear = ears.get(from.project);
    const now = performance.now();
    const isOthers = ear !== undefined && ear.member !== from && now - ear.at < SILENT_MS;
    if (!isOthers) ears.set(from.project, { member: from, at: now });
    return !isOthers;
  };
}
