import { project, projectPath } from "../state/project.ts";

/** Where the open project's page files are served, with one slash at its end. */
export function getPagesBase(explicit?: string): string {
  const base = explicit || (project.currentProject ? projectPath("pages") : "/pages/");
  return `${base.replace(/\/+$/, "")}/`;
}

/** Fetches a file and asks whether it has changed, so that a page just saved is never shown as it was. */
export async function fetchFresh(address: string, signal: AbortSignal | null = null): Promise<Response> {
  return fetch(address, { cache: "no-cache", signal });
}

/** The names of the ".svg" files that a directory listing links to, in its order. */
export function svgNamesIn(listing: string): string[] {
  return fileNamesIn(listing).filter((name) => /\.svg$/i.test(name));
}

/** The names of the files that a directory listing links to, in its order. */
export function fileNamesIn(listing: string): string[] {
  return entriesIn(listing).filter((name) => !name.endsWith("/"));
}

/** All that a directory listing links to, in its order: files by name, folders with a slash behind it. */
export function entriesIn(listing: string): string[] {
  return [...listing.matchAll(/href="([^"]+)"/gi)].map(([, address]) => {
    const name = /[^/]*\/?$/.exec(address!)![0];
    try {
      return decodeURIComponent(name);
    } catch {
      return name;
    }
  });
}
