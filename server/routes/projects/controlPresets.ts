/** The presets of a project's path faders and control pads, which all performers keep in one file. */
import type { FastifyInstance } from "fastify";
import { changePresets, FADER_MAPS, PRESET_MAPS } from "../../../common/changePresets.ts";
import { isObject } from "../../jsonObject.ts";
import { IN_ONE_GO } from "../../limits.ts";
import { isThere } from "../../projects/isThere.ts";
import type { ProjectPaths } from "../../projects/projectPaths.ts";
import { makeTurns } from "../../projects/takingTurns.ts";
import { sendOnlyFile } from "../replies/staticFiles.ts";
import { DamagedFile, readObjectFile, replaceObjectFile } from "../requests/objectFile.ts";
import { Refusal } from "../requests/refusal.ts";
import { existingProject } from "./existingProject.ts";
import { wholeObject } from "./projectObjects.ts";

const PATH = "/api/controlxy-presets";
const bodyLimit = IN_ONE_GO.bytes;

/**
 * Reading sends the file as it stands. Both ways of writing find the file, wait for its turn, read
 * what is stored and replace the file as a whole. `changed` hears of a project only after that has
 * succeeded.
 */
export function serveControlPresets(
  http: FastifyInstance,
  paths: ProjectPaths,
  changed: (project: string) => void,
): void {
  const turns = makeTurns();
  const fileOf = async (project: unknown) =>
    paths.resolveProjectFile(await existingProject(paths, project), "controlxy-presets.json");

  // `orEmpty` counts by being there, with or without a value.
  http.get<{ Querystring: { projectId?: string; orEmpty?: string } }>(PATH, async (request, reply) => {
    const { projectId, orEmpty } = request.query;
    const file = await fileOf(projectId);
    if (await isThere(file)) return sendOnlyFile(request, reply, file);
    // Browsers log each 404 as an error, and every score asks.
    if (orEmpty !== undefined) return {};
    throw new Refusal(404, "This project has no presets yet.");
  });

  http.post(PATH, { bodyLimit }, async ({ body }) => {
    const { projectId, presets, sequences, launchers } = readBody(body);
    const file = await fileOf(projectId);
    // The file is read inside the turn, not before it: otherwise a change written in between would
    // be lost with the replacement.
    await turns.take(file, async () => {
      const stored = (await readObjectFile(file).catch(ifDamaged)) ?? {};
      // This request replaces the maps of faders only. Other stored maps are carried over, or
      // saving faders would wipe the presets of pads.
      const ofPads = PRESET_MAPS.filter((map) => map in stored && !isOfFaders(map));
      const kept = Object.fromEntries(ofPads.map((map) => [map, stored[map]]));
      await replaceObjectFile(file, { ...kept, presets, sequences, launchers, updatedAt: Date.now() });
    });
    changed(String(projectId));
    return { ok: true };
  });

  /** What one performer has changed, and nothing else; null removes. */
  http.post(`${PATH}/changes`, { bodyLimit }, async ({ body }) => {
    const changes = readBody(body);
    const file = await fileOf(changes.projectId);
    // Changes are applied to what is stored when their turn comes, not to what the performer last
    // saw. Two performers who add `calm` and `storm` at once therefore both find theirs in the
    // file.
    await turns.take(file, async () => {
      const stored = await readObjectFile(file).catch(ifDamaged);
      await replaceObjectFile(file, { ...changePresets(stored ?? {}, changes), updatedAt: Date.now() });
    });
    changed(String(changes.projectId));
    return { ok: true };
  });
}

function readBody(body: unknown) {
  const given = wholeObject(body);
  // Maps of faders must be there and be objects. Others may be missing, but not be something else:
  // a body without `padPresets` passes, one with `padPresets: []` is refused.
  if (!PRESET_MAPS.every((map) => isObject(given[map]) || !(map in given || isOfFaders(map)))) {
    throw new Refusal(400, "Presets, sequences and launchers must each be an object.");
  }
  return given;
}

const isOfFaders = (map: string) => FADER_MAPS.some((other) => other === map);

/** Passes over a damaged file: it is set aside when the next one is written. */
function ifDamaged(error: unknown): undefined {
  // Returning nothing lets the writer start from an empty object. Other errors go on, so presets
  // that merely cannot be read at the moment are not replaced.
  if (!(error instanceof DamagedFile)) throw error;
}
