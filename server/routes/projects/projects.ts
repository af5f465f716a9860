/*
 * Lists the projects, makes new ones, takes in uploaded files and lists a project's extensions,
 * blocks and scores. What is written is first prepared under another name: a new project grows in
 * an unfinished folder that is renamed at the end, and an upload is received before it is put in
 * its place. The checks of names and paths come before that last step, so a refusal leaves the
 * project as it was. Refusals are thrown, and the routes return only what succeeded.
 */
import { mkdir, readFile, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { FastifyInstance } from "fastify";
import type { Preferences } from "../../../common/preferences/preferences.ts";
import { nameOnDisk, whyNoNewName } from "../../../common/projectName.ts";
import { isObject } from "../../jsonObject.ts";
import { isScoreFile } from "../../projects/isProjectFolder.ts";
import { listFolder } from "../../projects/listFolder.ts";
import { refuseOwnNames } from "../../projects/ownNames.ts";
import {
  assertSafeProjectName,
  type ProjectPaths,
  pathElements,
  RefusedPath,
} from "../../projects/projectPaths.ts";
import { makeUserDir, type ProjectFolders } from "../../projects/projectsFolder.ts";
import { refuseNewNames } from "../../projects/refuseNewNames.ts";
import { rename } from "../../projects/rename.ts";
import { replaceFile } from "../../projects/replaceFile.ts";
import { unfinishedIn } from "../../projects/unfinished.ts";
import { isKeptFile, setAside } from "../../projects/uploadedOver.ts";
import { foundForAll } from "../replies/foundForAll.ts";
import { pathNames } from "../replies/staticFiles.ts";
import { receiveForm, withForms } from "../requests/receiveForm.ts";
import { Refusal } from "../requests/refusal.ts";
import { existingProject } from "./existingProject.ts";
import { describeProject, listProjects } from "./listProjects.ts";
import { listLocked } from "./lockedProjects.ts";

export interface ProjectRoutes {
  readonly folders: ProjectFolders;
  readonly paths: ProjectPaths;
  /** The drawing that a new project begins with. */
  readonly templateFile: string;
  /** Lets `place` put an uploaded file at its place, and tells whoever holds the old one. */
  replaceFile(project: string, path: string, place: () => Promise<void>): Promise<void>;
}

/** The template is drawn for a minute: at the usual ten, the first sound would be late. The playhead is as in the demos. */
const TEMPLATE_PREFERENCES: Partial<Preferences> = {
  duration_minutes: 1,
  playheadColor: "#c8553d",
  playheadWidth: 3,
  playzoneColor: "#c8553d14",
};

type OfProject = { Params: { project: string } };

export function serveProjects(http: FastifyInstance, project: ProjectRoutes): void {
  const { folders, paths } = project;

  const listing = foundForAll(async () => {
    const names = await listProjects(folders);
    // If the path of the preferences cannot be resolved, the project is still listed, with its
    // name alone, so one bad folder does not cost the whole list.
    const described = names.map((name) =>
      paths.resolveProjectFile(name, "preferences.json").then(
        (file) => describeProject(name, file),
        () => ({ name }),
      ),
    );
    // The names already found are handed over, so that `listLocked` can tell which folders are
    // still unaccounted for. Its entries come last.
    return [...(await Promise.all(described)), ...(await listLocked(folders.userDir, names))];
  });
  http.get("/api/projects", listing);

  http.post("/api/project/new", async ({ body }) => {
    // `withoutPreferences` follows `withoutScore` unless it is given: an import that asks for no
    // score gets bare preferences too, while false brings back the template's.
    const { name, withoutScore, withoutPreferences = withoutScore } = isObject(body) ? body : {};
    assertSafeProjectName(name);
    const problem = whyNoNewName(name);
    if (problem) throw new Refusal(400, problem);
    // Its drawings would make a project of the folder around it, and open that to the room.
    if (/^pages[. ]*$/i.test(name)) throw new Refusal(400, `"${name}" cannot be the name of a project.`);
    // "Tide" and "tide" would be one folder on the next computer.
    const isTwin = nameOnDisk(name, await listProjects(folders)) !== name;
    // The first test finds a listed name that differs only in spelling, the second one that is
    // exactly the same.
    if (isTwin || (await paths.findProject(name))) throw new Refusal(409, "Project already exists");
    // Read before anything is created, so a template that cannot be read leaves no folder behind.
    const score = await readFile(project.templateFile);
    await makeUserDir(folders);
    // It lies in the same folder as the finished projects, so the rename below stays on one disk
    // and the project appears complete or not at all.
    const folder = unfinishedIn(folders.userDir);
    try {
      await mkdir(folder);
      for (const part of ["audio", "pages", "texts", "images", "video", "extensions"])
        await mkdir(join(folder, part));
      // What is imported brings its own. Until then, its preferences show that this is a project.
      const preferences = withoutPreferences === true ? { projectTitle: "" } : TEMPLATE_PREFERENCES;
      if (withoutScore !== true) await replaceFile(join(folder, "score.svg"), score);
      await replaceFile(join(folder, "preferences.json"), `${JSON.stringify(preferences, null, 2)}\n`);
      await rename(folder, join(folders.userDir, name)).catch((error: NodeJS.ErrnoException) => {
        // Someone may have taken the name since the check above. A folder with content or a file
        // in that place makes the rename fail with one of these codes, and the answer is the same
        // 409.
        const isTaken = ["EEXIST", "ENOTEMPTY", "ENOTDIR"].includes(error.code ?? "");
        throw isTaken ? new Refusal(409, "Project already exists") : error;
      });
    } finally {
      // After a successful rename nothing is left under this name, and `force` lets that pass;
      // after a failure this clears the half-made project.
      await rm(folder, { recursive: true, force: true });
    }
    return { ok: true };
  });

  withForms(http, (forms) =>
    forms.post<OfProject>("/api/project/:project/file", async (request) => {
      const name = await existingProject(paths, request.params.project);
      const folder = await paths.resolveProjectFile(name);
      return receiveForm(request, "file", folder, async ({ fields, size, isAt, placeAt }) => {
        const path = pathElements(fields.get("path") ?? "").join("/");
        // With this file any folder counts as a repository, and git obeys the settings beside it.
        if (/(^|\/)head[. ]*(:[^/]*)?$/i.test(path))
          throw new RefusedPath(`"${path}" belongs to version control.`);
        // The server's own notes about the project, which it trusts.
        if (path.startsWith(".")) throw new RefusedPath(`"${path}" is hidden.`);
        refuseOwnNames(path, size);
        const target = await paths.resolveProjectFile(name, path);
        // Must come before the check for kept files: sending the same content again is a success
        // even there, and it sets no former file aside.
        if (await isAt(target)) return { ok: true };
        if (await isKeptFile(folder, path))
          throw new Refusal(409, `"${path}" is kept for safety, so no upload replaces it.`);
        // Comes before `mkdir`, so that a refused name leaves no empty folders.
        await refuseNewNames(folder, target);
        await mkdir(dirname(target), { recursive: true });
        await project.replaceFile(name, path, async () => {
          // The old file has to be set aside first, since placing the new one takes over its path.
          const former = await setAside(folder, path);
          await placeAt(target);
          if (former) console.log(`[upload] ${name}: ${path} was replaced. The former one is ${former}`);
        });
        return { ok: true };
      });
    }),
  );

  http.get<OfProject>("/api/extensions/:project", async ({ params }) => {
    const name = await existingProject(paths, params.project);
    const listing = await listFolder(await paths.resolveProjectFile(name, "extensions"));
    if (!listing) throw new Refusal(404, `The project "${name}" has no extensions.`);
    return listing.files;
  });

  http.get("/api/block-list/*", async ({ url }) => {
    // The first two names are "api" and "block-list". From "/api/block-list/Tide/soft/low%20notes"
    // the project is "Tide" and the folder "soft" and "low notes"; with nothing after the project,
    // "blocks" itself is listed.
    const [, , project, ...folder] = pathNames(url);
    const name = await existingProject(paths, project);
    const listing = await listFolder(await paths.resolveProjectFile(name, "blocks", ...folder));
    if (!listing) throw new Refusal(404, `There is no folder "blocks/${folder.join("/")}".`);
    return { files: listing.files.filter((file) => /\.svg$/i.test(file)) };
  });

  http.get<OfProject>("/api/score-files/:project", async ({ params }) => {
    const name = await existingProject(paths, params.project);
    const files = (await listFolder(await paths.resolveProjectFile(name)))?.files ?? [];
    // Moves "score.svg" to the front. For two other files the difference is 0, and as the sort is
    // stable they keep the order of the listing.
    return files.filter(isScoreFile).sort((a, b) => Number(b === "score.svg") - Number(a === "score.svg"));
  });
}
