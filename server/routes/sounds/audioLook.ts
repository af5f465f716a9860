/** What there is to find in long sounds, so that no page has to fetch a whole one for that. */
import { stat } from "node:fs/promises";
import { join } from "node:path";
import type { FastifyInstance } from "fastify";
import { SOUND_MEMORY } from "../../limits.ts";
import type { ProjectPaths } from "../../projects/projectPaths.ts";
import { workBeside } from "../../workBeside.ts";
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

export interface SoundQuestion {
  readonly path: string;
  /** How it looks, or where the frames of an MP3 begin. */
  readonly what: "look" | "frames";
}

/** By question, file and its version. A whole room asks for the same at one time. */
const answers = new Map<string, Promise<Uint8Array>>();

const goThrough = workBeside<SoundQuestion, Uint8Array>("audioLookProcess.js", SOUND_MEMORY);

export function serveAudioLooks(http: FastifyInstance, { paths, otherFolders }: SoundPlaces): void {
  for (const what of ["look", "frames"] as const)
    http.get(`/api/audio-${what}/*`, async ({ url }, reply) => {
      const [, , name, ...file] = pathNames(url);
      if (!isAudioFile(file.at(-1) ?? "")) throw nothingHere();
      const own = await paths.resolveProjectFile(await existingProject(paths, name), "audio", ...file);
      for (const path of [own, ...otherFolders().map((folder) => join(folder, ...file))]) {
        const found = await stat(path).catch(() => null);
        if (!found?.isFile()) continue;
        const answer = await answerOnce({ path, what }, `${what} ${found.mtimeMs} ${found.size} ${path}`);
        return reply.type("application/octet-stream").send(Buffer.from(answer));
      }
      throw nothingHere();
    });
}

function answerOnce(question: SoundQuestion, key: string): Promise<Uint8Array> {
  const known = answers.get(key);
  if (known) return known;
  const answer = goThrough(question);
  answers.set(key, answer);
  const [oldest] = answers.keys();
  if (answers.size > MOST_KEPT) answers.delete(oldest!);
  answer.catch(() => answers.delete(key));
  return answer;
}
