import { localProjectFS } from "./localProjectFS.ts";
import { entriesIn, fetchFresh } from "./pageFiles.ts";

/** Thrown when the server has no project of that name, or none could have it. */
export class NoSuchProject extends Error {}

/** What lies at the top of the open project's folder, folders with a slash at their end; null when not known. */
let entries: ReadonlySet<string> | null = null;

/** Looks into a project's folder first, so that nothing is asked for in vain. Answers its name as the folder has it. */
export async function readProjectContents(name: string): Promise<string> {
  entries = new Set();
  const isLocal = localProjectFS.isActiveForProject(name);
  const listing = isLocal ? null : await fetchFresh(`scores/${encodeURIComponent(name)}/`);
  if (listing?.status === 404) throw new NoSuchProject(name);
  entries = listing?.ok ? new Set(entriesIn(await listing.text())) : null;
  const [, folder] = (listing?.redirected && /\/([^/]+)\/$/.exec(listing.url)) || [];
  return folder === undefined ? name : decodeURIComponent(folder);
}

/** False when the open project is known to be without this file or folder ("extensions/"). */
export function mayHold(entry: string): boolean {
  return entries?.has(entry) ?? true;
}
