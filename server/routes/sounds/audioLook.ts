/** What there is to find in long sounds, so that no page has to fetch a whole one for that. */
import { stat } from "node:fs/promises";
import { join } from "node:path";
import { Worker } from "node:worker_threads";
import type { FastifyInstance } from "fastify";
import { appFolder } from "../../appFolder.ts";
import type { ProjectPaths } from "../../projects/projectPaths.ts";
import { existingProject } from "../projects/existingProject.ts";
import { nothingHere, pathNames } from "../replies/staticFiles.ts";
import { isAudioFile } from "./audioFiles.ts";

/** Answers that are kept: each takes some hundred kilobytes at most. */
const MOST_KEPT = 100;

export interface SoundPlaces {
  readonly paths: ProjectPaths;
  /** Folders that are looked at when a project has no such sound of its own. */
  otherFolders(): readonly string[];
}

/** How it looks, or where the frames of an MP3 begin. */
type Question = "look" | "frames";

/** By question, file and its version. A whole room asks for the same at one time. */
const answers = new Map<string, Promise<Uint8Array>>();

/** One file after the other: each keeps a core busy for a second. Who asks for frames waits to play. */
let lastLook: Promise<unknown> = Promise.resolve();

export function serveAudioLooks(http: FastifyInstance, { paths, otherFolders }: SoundPlaces): void {
  for (const what of ["look", "frames"] as const)
    http.get(`/api/audio-${what}/*`, async ({ url }, reply) => {
      const [, , name, ...file] = pathNames(url);
      if (!isAudioFile(file.at(-1) ?? "")) throw nothingHere();
      const own = await paths.resolveProjectFile(await existingProject(paths, name), "audio", ...file);
      for (const path of [own, ...otherFolders().map((folder) => join(folder, ...file))]) {
        const found = await stat(path).catch(() => null);
        if (!found?.isFile()) continue;
        const answer = await answerOnce(what, path, `${what} ${found.mtimeMs} ${found.size} ${path}`);
        return reply.type("application/octet-stream").send(Buffer.from(answer));
      }
      throw nothingHere();
    });
}

function answerOnce(what: Question, path: string, key: string): Promise<Uint8Array> {
  const known = answers.get(key);
  if (known) return known;
  const answer = what === "look" ? lastLook.then(() => askThread(what, path)) : askThread(what, path);
  if (what === "look") lastLook = answer.catch(() => {});
  answers.set(key, answer);
  const [oldest] = answers.keys();
  if (answers.size > MOST_KEPT) answers.delete(oldest!);
  answer.catch(() => answers.delete(key));
  return answer;
}

/** It goes through the whole file, and would hold up the room's clock. */
function askThread(what: Question, path: string): Promise<Uint8Array> {
  return new Promise((resolve, reject) => {
    const thread = new Worker(join(appFolder, "dist/server/audioLookThread.js"), {
      workerData: { path, what },
    });
    thread.unref();
    thread.on("message", resolve);
    thread.on("error", reject);
    thread.on("exit", () => reject(new Error(`[audio] ${path} has not been read to its end`)));
  });
}
