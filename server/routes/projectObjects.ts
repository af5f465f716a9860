/** What a project remembers as one object each: preferences, what is shown, presets of the control pads. */
import type { FastifyInstance } from "fastify";
import { isShallow } from "../../common/isShallow.ts";
import { isObject, type JsonObject } from "../jsonObject.ts";
import type { ProjectPaths } from "../projects/projectPaths.ts";
import { existingProject } from "./existingProject.ts";
import { MEGABYTE } from "./makeHttp.ts";
import { readObjectFile, replaceObjectFile } from "./objectFile.ts";
import { Refusal } from "./refusal.ts";

type OfProject = { Params: { project: string } };
type Presets = { Querystring: { projectId?: string } };

export function serveProjectObjects(http: FastifyInstance, paths: ProjectPaths): void {
  const fileOf = async (project: unknown, name: string) => {
    const known = await existingProject(paths, project);
    return paths.resolveProjectFile(known, name);
  };

  http.post<OfProject>("/save-preferences/:project", { bodyLimit: MEGABYTE }, async ({ params, body }) => {
    await replaceObjectFile(await fileOf(params.project, "preferences.json"), wholeObject(body));
    return { ok: true };
  });

  http.get<OfProject>("/api/ui-state/:project", async ({ params }) => {
    return (await readObjectFile(await fileOf(params.project, "ui-state.json"))) ?? {};
  });
  http.post<OfProject>("/api/ui-state/:project", { bodyLimit: 10 * MEGABYTE }, async ({ params, body }) => {
    await replaceObjectFile(await fileOf(params.project, "ui-state.json"), wholeObject(body));
    return { ok: true };
  });

  http.get<Presets>("/api/controlxy-presets", async ({ query }) => {
    const stored = await readObjectFile(await fileOf(query.projectId, "controlxy-presets.json"));
    if (!stored) throw new Refusal(404, "This project has no presets yet.");
    return stored;
  });
  http.post("/api/controlxy-presets", { bodyLimit: 10 * MEGABYTE }, async ({ body }) => {
    const { projectId, presets, sequences, launchers } = wholeObject(body);
    const file = await fileOf(projectId, "controlxy-presets.json");
    if (![presets, sequences, launchers].every(isObject)) {
      throw new Refusal(400, "Presets, sequences and launchers must each be an object.");
    }
    await replaceObjectFile(file, { presets, sequences, launchers, updatedAt: Date.now() });
    return { ok: true };
  });
}

function wholeObject(body: unknown): JsonObject {
  if (!isObject(body)) throw new Refusal(400, "The request must hold one JSON object.");
  if (!isShallow(body)) throw new Refusal(400, "The object is nested too deeply.");
  return body;
}
