/** The audio folder of a project as performers keep it: listings, folders, uploads, moves and the trash. */
import { mkdir, stat } from "node:fs/promises";
import { basename, join, posix } from "node:path";
import { setTimeout } from "node:timers/promises";
import type { FastifyInstance } from "fastify";
import { isObject } from "../../jsonObject.ts";
import { isThere } from "../../projects/isThere.ts";
import { listFolder } from "../../projects/listFolder.ts";
import { moveEntry } from "../../projects/moveEntry.ts";
import type { ProjectPaths } from "../../projects/projectPaths.ts";
import { refuseNewNames } from "../../projects/refuseNewNames.ts";
import { makeTurns } from "../../projects/takingTurns.ts";
import { existingProject } from "../projects/existingProject.ts";
import { pathNames } from "../replies/staticFiles.ts";
import { receiveForm, withForms } from "../requests/receiveForm.ts";
import { Refusal } from "../requests/refusal.ts";
import { audioPath, freeName, inNaturalOrder, isAudioFile } from "./audioFiles.ts";
import { type AudioLength, readAudioLength } from "./audioLength.ts";

/**
 * It lies within the audio folder itself, so a restore is the same move as any other, only
 * starting at ".trash/".
 */
const TRASH = ".trash";
/** Files that are read at a time. */
const AT_ONCE = 8;
/** How long a listing waits for lengths. Damaged files and sleeping disks have theirs told the next time. */
const PATIENCE_MS = 2000;

export interface AudioLibraryRoutes {
  readonly paths: ProjectPaths;
  /** Keeps a copy of an audio file that is about to be replaced. False when it could not. */
  backUp(project: string, path: string): Promise<boolean>;
  /** Called with each file or folder that is there anew, is another one now, or has gone. */
  changed(project: string, path: string): void;
  /** Folders that are looked at when a project has no such audio folder of its own. */
  otherFolders(): readonly string[];
}

type OfProject = { Params: { project: string } };
/**
 * Both query values arrive as text, which is why `autoIncrement` is compared with "true" further
 * down.
 */
type Upload = OfProject & { Querystring: { subdir?: string; autoIncrement?: string } };

/**
 * Routes that change something find the project and test the request first. They then take the
 * project's turn and do all their looking and writing within it. The listings take no turn, so
 * they may show a folder halfway through somebody's change.
 */
export function serveAudioLibrary(http: FastifyInstance, library: AudioLibraryRoutes): void {
  const { paths } = library;
  // Whether a name is free must still hold when the file takes it.
  const turns = makeTurns();

  // An empty path leads to the audio folder itself. The routes rely on that, and test for "" where
  // the whole folder must not be meant.
  const place = (project: string, path: string) => paths.resolveProjectFile(project, "audio", path);
  // A body that is no object is treated like one in which the name is missing; what becomes of
  // that is up to `audioPath`.
  const asked = (body: unknown, name: string) => audioPath(isObject(body) ? body[name] : undefined);

  /** Moves an entry of the audio folder, or of its trash, into one of its folders. */
  async function moveInto(project: string, entry: string, folder: string): Promise<void> {
    // Only the last name goes along: "rain/drop.wav" moved into "storm" becomes "storm/drop.wav",
    // and ".trash/drop.wav" moved into "" becomes "drop.wav".
    const name = basename(entry);
    const [from, target] = [await place(project, entry), await place(project, folder)];
    if (!(await isThere(from))) throw new Refusal(404, `"${name}" is no longer there.`);
    if (!(await isThere(target))) {
      // Only the audio folder itself is made when it is missing. Any other folder has to exist, so
      // that a mistyped name does not create one.
      if (folder !== "") throw new Refusal(404, `There is no folder "${folder}".`);
      await mkdir(target, { recursive: true });
    }
    // This also stops a move into the folder where the entry already lies, since it then meets
    // itself there.
    if (await isThere(join(target, name)))
      throw new Refusal(409, `"${posix.join(folder, name)}" already exists.`);
    await moveEntry(from, join(target, name));
    // A move is two changes: the old path has gone, and the new one is there.
    library.changed(project, entry);
    library.changed(project, posix.join(folder, name));
  }

  http.get("/api/audio-list/*", async ({ url }) => {
    // The first two names are "api" and "audio-list"; the project follows, and the rest is the
    // folder.
    const [, , project, ...folder] = pathNames(url);
    const own = await place(await existingProject(paths, project), folder.join("/"));
    const places = [own, ...library.otherFolders().map((other) => join(other, ...folder))];
    const listings = await Promise.all(places.map(listFolder));
    // A folder that exists but holds no audio is no error: it gives an empty list. Only when none
    // of the places has the folder is the answer 404.
    if (listings.every((listing) => listing === null)) {
      throw new Refusal(404, `There is no audio folder "${folder.join("/")}".`);
    }
    const lists = listings.map((listing) => listing?.files.filter(isAudioFile) ?? []);
    // The first place with any audio wins and nothing is merged. With one sound in the project's
    // folder and ten in a shared one, the list holds just the one.
    return { files: inNaturalOrder(lists.find((files) => files.length > 0) ?? []) };
  });

  http.get("/api/audio-tree/*", async ({ url }) => {
    const [, , name, ...folder] = pathNames(url);
    const project = await existingProject(paths, name);
    const path = await place(project, folder.join("/"));
    // Unlike the list above, the tree shows the project's own folder alone, since that is what the
    // other routes here can change.
    const listing = await listFolder(path);
    // A project without any audio yet has an empty library.
    if (!listing && folder.length > 0) throw new Refusal(404, `There is no folder "${folder.join("/")}".`);
    const files = inNaturalOrder(listing?.files.filter(isAudioFile) ?? []);
    return {
      directories: inNaturalOrder(listing?.folders ?? []),
      files,
      fileMeta: await describe(path, files),
    };
  });

  http.post<OfProject>("/api/audio-mkdir/:project", async ({ params, body }) => {
    const project = await existingProject(paths, params.project);
    const path = asked(body, "path");
    return turns.take(project, async () => {
      const folder = await place(project, path);
      // The audio folder itself counts as existing, even before anything has made it on disk.
      if (path === "" || (await isThere(folder))) throw new Refusal(409, `"${path}" already exists.`);
      // This has to come before `mkdir`, which would make missing parent folders as well.
      await refuseNewNames(await place(project, ""), folder);
      await mkdir(folder, { recursive: true });
      return { ok: true };
    });
  });

  http.get<OfProject>("/api/audio-trash/:project", async ({ params }) => {
    const project = await existingProject(paths, params.project);
    // A project that has never thrown anything away has no trash folder, and gets an empty list.
    const { folders = [], files = [] } = (await listFolder(await place(project, TRASH))) ?? {};
    // Folders in the trash are listed among the files, so that each can be restored as one entry;
    // `directories` stays empty.
    return { directories: [], files: inNaturalOrder([...folders, ...files]).map((path) => ({ path })) };
  });

  http.post<OfProject>("/api/audio-trash/:project", async ({ params, body }) => {
    const project = await existingProject(paths, params.project);
    const path = asked(body, "path");
    return turns.take(project, async () => {
      const from = await place(project, path);
      // An empty path would throw away the whole audio folder, trash included.
      if (path === "" || !(await isThere(from))) throw new Refusal(404, `"${path}" is no longer there.`);
      const trash = await place(project, TRASH);
      await mkdir(trash, { recursive: true });
      // What was thrown away last is what people want back, by the name that cues know.
      const name = basename(path);
      // If the trash already holds a "bell.wav", that older one moves to a free name and the new
      // one becomes "bell.wav". If the name is free, `older` equals `name` and nothing has to step
      // aside.
      const older = await freeName(name, (taken) => isThere(join(trash, taken)));
      if (older !== name) await moveEntry(join(trash, name), join(trash, older));
      // This must follow the move above, which clears the name.
      await moveEntry(from, join(trash, name));
      library.changed(project, path);
      return { ok: true };
    });
  });

  http.post<OfProject>("/api/audio-restore/:project", async ({ params, body }) => {
    const project = await existingProject(paths, params.project);
    const path = asked(body, "path");
    // The trash keeps only the last name of a path, not the folder it came from. Without a
    // "targetDir" the entry therefore returns to the top of the audio folder.
    const folder = isObject(body) && body["targetDir"] !== undefined ? asked(body, "targetDir") : "";
    return turns.take(project, async () => {
      if (path === "") throw new Refusal(404, "Nothing was named.");
      // An entry that is no longer in the trash, or whose name has been taken meanwhile, is
      // refused by `moveInto`.
      await moveInto(project, `${TRASH}/${path}`, folder);
      return { ok: true };
    });
  });

  http.post<OfProject>("/api/audio-move/:project", async ({ params, body }) => {
    const project = await existingProject(paths, params.project);
    const path = asked(body, "path");
    const folder = asked(body, "targetDir");
    return turns.take(project, async () => {
      if (path === "") throw new Refusal(404, "Nothing was named.");
      await moveInto(project, path, folder);
      return { ok: true };
    });
  });

  withForms(http, (forms) =>
    forms.post<Upload>("/api/upload-audio/:project", async (request, reply) => {
      const project = await existingProject(paths, request.params.project);
      const { subdir = "", autoIncrement } = request.query;
      const folder = audioPath(subdir);
      return receiveForm(request, "audio", await paths.resolveProjectFile(project), async (form) => {
        const sent = audioPath(form.fileName);
        if (!isAudioFile(sent)) throw new Refusal(400, `"${sent}" is no audio file that Velmora can play.`);
        // Choosing the name, keeping the copy and placing the file happen in one turn, or two
        // uploads could both find the same name free.
        return turns.take(project, async () => {
          const target = await place(project, folder);
          await refuseNewNames(await place(project, ""), join(target, sent));
          await mkdir(target, { recursive: true });
          const isTaken = (name: string) => isThere(join(target, name));
          // With "true" the upload gets a free name, so the branch for taken names is passed over
          // and "overwrite" plays no part.
          const name = autoIncrement === "true" ? await freeName(sent, isTaken) : sent;
          const path = posix.join(folder, name);
          if (await isTaken(name)) {
            if (form.fields.get("overwrite") !== "true") {
              // Sent directly and not thrown as a refusal, because the page also needs `exists`
              // and `path` to ask whether to replace the file.
              return reply.code(409).send({ exists: true, path, error: `"${path}" already exists.` });
            }
            // The copy comes before the new file is placed. If it fails, the old file is still
            // there untouched.
            if (!(await library.backUp(project, path))) {
              throw new Refusal(500, `"${path}" was not replaced: no copy of it could be kept.`);
            }
          }
          await form.placeAt(await place(project, path));
          library.changed(project, path);
          return { ok: true, path };
        });
      });
    }),
  );
}

/** Dates and lengths of files, read some at a time: too many cannot be open at once. What comes late is left out. */
async function describe(folder: string, files: readonly string[]) {
  const described = new Map<string, AudioLength & { mtime: number }>();
  // All readers take from this one queue. Nothing is awaited between the test and `shift`, so no
  // file is taken twice. Of twenty files, eight are begun at once, and each reader takes the next
  // when it is done.
  const waiting = [...files];
  const describeNext = async (): Promise<void> => {
    for (let file = waiting.shift(); file !== undefined; file = waiting.shift()) {
      const path = join(folder, file);
      const stats = await stat(path).catch(() => null);
      // The file may have gone since the folder was listed; it then has no entry.
      if (!stats) continue;
      const mtime = Math.round(stats.mtimeMs);
      // The date is noted before the length is read. If time runs out meanwhile, the file still
      // has its date in the answer.
      described.set(file, { mtime });
      described.set(file, { mtime, ...(await readAudioLength(path, stats.size, stats.mtimeMs)) });
    }
  };
  const all = Promise.all(Array.from({ length: AT_ONCE }, describeNext));
  // Losing the race does not stop the readers: they go on through the queue. The timer does not
  // keep the process alive.
  await Promise.race([all, setTimeout(PATIENCE_MS, undefined, { ref: false })]);
  // This copies what is known by now, so later finds no longer alter the answer.
  return Object.fromEntries(described);
}
