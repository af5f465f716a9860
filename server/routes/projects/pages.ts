/** The page list of a project, and new blank pages. */
import { readdir, stat } from "node:fs/promises";
import { join, sep } from "node:path";
import type { FastifyInstance } from "fastify";
import { isReservedPageName } from "../../../client/parser/kinds/cueWords.ts";
import { parseCueToAST } from "../../../client/parser/parseCue.ts";
import { whyNoNewName } from "../../../common/projectName.ts";
import { isObject, type JsonObject } from "../../jsonObject.ts";
import { createPage, listPages, nextPageName, readSize } from "../../projects/pageFiles.ts";
import { type ProjectPaths, RefusedPath } from "../../projects/projectPaths.ts";
import { makeTurns } from "../../projects/takingTurns.ts";
import { foundForAll } from "../replies/foundForAll.ts";
import { versionName } from "../replies/sendFile.ts";
import { Refusal } from "../requests/refusal.ts";
import { existingProject } from "./existingProject.ts";

/**
 * The first character must be a letter, the rest letters, digits, "_" or "-": "a" and "Part-2"
 * pass, "2nd" and "a.b" do not. As neither a dot nor a slash gets through, a page made with such a
 * name lies directly in "pages".
 */
const PAGE_NAME_RE = /^[a-z][\w-]*$/i;

export function servePages(http: FastifyInstance, paths: ProjectPaths): void {
  const turns = makeTurns();

  http.get<{ Params: { project: string } }>("/api/project/:project/pages", async ({ params }) => {
    try {
      const pages = await listPages(paths, params.project);
      return { ok: true, pages, suggested: nextPageName(pages) };
    } catch (error) {
      // Whatever stops the listing is answered with 400 and its own message; a thrown value that
      // is no Error is turned into text first.
      throw new Refusal(400, error instanceof Error ? error.message : String(error));
    }
  });

  /** By project, how its drawings are looked at: every screen of a room asks at the same moment, again and again. */
  const looks = new Map<string, () => Promise<Readonly<Record<string, string>>>>();
  http.get<{ Params: { project: string } }>("/api/project/:project/drawings", async ({ params }) => {
    const name = await existingProject(paths, params.project);
    // The name comes from `existingProject`, so a request that it refuses adds no entry to the
    // map. Later requests for the same project find the same function again, which is what lets
    // them share one look.
    const look = looks.get(name) ?? foundForAll(() => filesBeside(paths, name));
    looks.set(name, look);
    return look();
  });

  http.post<{ Params: { project: string } }>("/api/project/:project/new-page", async ({ params, body }) => {
    try {
      // Listing the pages, choosing a name and creating the file have to happen within one turn.
      // Two requests without a name could otherwise read the same list and both settle on the same
      // suggestion.
      return await turns.take(params.project, () =>
        addPage(paths, params.project, isObject(body) ? body : {}),
      );
    } catch (error) {
      // The refusals of `addPage` keep their status and are not logged. What follows is logged
      // first, and a refused path then goes out as 500 with its message.
      if (error instanceof Refusal) throw error;
      console.error("[Pages] new-page error:", error);
      throw error instanceof RefusedPath ? new Refusal(500, error.message) : error;
    }
  });
}

/** What an open score goes by beside its own drawing: the project's pages, blocks and settings, each with its last save. */
async function filesBeside(paths: ProjectPaths, project: string): Promise<Readonly<Record<string, string>>> {
  // Gives a list of one pair, or an empty one if the file cannot be examined, so that a drawing
  // deleted since its folder was read drops out when the lists are flattened.
  const look = async (name: string, path: string) => {
    const found = await stat(path).catch(() => null);
    const save = found && versionName({ size: found.size, modified: found.mtimeMs }, true);
    return save ? [[name, save] as const] : [];
  };
  const settings = "preferences.json";
  const files = await Promise.all([
    look(settings, await paths.resolveProjectFile(project, settings)),
    ...["pages", "blocks"].map(async (folder) => {
      const path = await paths.resolveProjectFile(project, folder);
      // The entries are paths relative to the folder, those of subfolders included. A folder that
      // cannot be read counts as empty.
      const entries = await readdir(path, { recursive: true }).catch(() => []);
      const drawings = entries.filter((entry) => /\.svgz?$/i.test(entry));
      // The key has slashes on every system, while the path on disk keeps the system's own
      // separator: "soft\b.svg" in "blocks" is reported as "blocks/soft/b.svg".
      const saves = drawings.map((entry) =>
        look(`${folder}/${entry.split(sep).join("/")}`, join(path, entry)),
      );
      return (await Promise.all(saves)).flat();
    }),
  ]);
  return Object.fromEntries(files.flat());
}

async function addPage(paths: ProjectPaths, project: string, { name, width, height, from }: JsonObject) {
  if (!(await paths.findProject(project))) throw new Refusal(404, `Project "${project}" not found.`);
  const existing = await listPages(paths, project);
  // A missing, null or blank name gets the next free suggestion. A number is taken as text, so 5
  // becomes "5" and fails the pattern below.
  const page = String(name ?? "").trim() || nextPageName(existing);
  if (!PAGE_NAME_RE.test(page)) {
    throw new Refusal(400, "Page names use letters, digits, _ and -, and start with a letter.");
  }
  const problem = whyNoNewName(page);
  if (problem) throw new Refusal(400, problem);
  if (isReservedPageName(page) || !isReadByPageCue(page)) {
    throw new Refusal(400, `"${page}" is a cue keyword — page(${page}) would not parse. Pick another name.`);
  }
  const file = `pages/${page}.svg`;
  // Case is ignored because "Home.svg" and "home.svg" are the same file on some disks.
  if (existing.some((other) => other.toLowerCase() === page.toLowerCase())) {
    throw new Refusal(409, `${file} already exists.`);
  }
  // A model whose name does not fit the pattern is dropped without an error, and the page is made
  // as if none had been named.
  const model = typeof from === "string" && PAGE_NAME_RE.test(from) ? from : null;
  const size = await createPage(paths, project, page, { size: readSize(width, height), from: model });
  console.log(`[Pages] ${project}: created ${file} (${size.width}×${size.height})`);
  return { ok: true, page, file, ...size };
}

/** The cue language has words of its own: `page(Prand)` would be read as something else. */
function isReadByPageCue(page: string): boolean {
  // The parser itself decides: the name passes if `page(name)` comes back as a page cue with a
  // literal of exactly this text. A cue that makes the parser throw counts as not readable.
  try {
    const cue = parseCueToAST(`page(${page})`);
    return cue?.type === "cuePage" && cue.pattern?.type === "Literal" && cue.pattern.value === page;
  } catch {
    return false;
  }
}
