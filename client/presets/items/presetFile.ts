import { changePresets } from "../../../common/changePresets.ts";
import { askServer, Refusal, reasonOf } from "../../core/askServer.ts";
import { localProjectFS } from "../../files/localProjectFS.ts";
import { showNotice } from "../../ui/noticeBar.ts";
import type { ServerChanges, ServerRecord } from "./serverItems.ts";

/** What a project keeps for everybody: on the server, or in its folder on this machine. */
const FILE = "controlxy-presets.json";
const PATH = "/api/controlxy-presets";

/** Null where nobody answers, and of a project that the server does not have. */
export async function readPresetFile(project: string): Promise<ServerRecord | null> {
  try {
    if (localProjectFS.isActiveForProject(project)) return await readFromFolder();
    const query = `projectId=${encodeURIComponent(project)}&orEmpty`;
    const answer = await fetch(`${PATH}?${query}`);
    if (answer.status === 404) return null;
    if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
    return await answer.json();
  } catch (error) {
    console.warn("[controlShared] loadFromServer failed:", reasonOf(error));
    if (error instanceof SyntaxError) showNotice(`${FILE} is damaged: the presets in it cannot be recalled.`);
    return null;
  }
}

/** Whether the changes are in the file. They "wait" where a later try can help, as once a full disk has room again. */
export type Taken = "yes" | "no" | "waits";

let lastFault = "";

export async function changePresetFile(project: string, changes: ServerChanges): Promise<Taken> {
  try {
    if (localProjectFS.isActiveForProject(project)) {
      const presets = { ...changePresets(await readFromFolder(), changes), updatedAt: Date.now() };
      await localProjectFS.writeText(FILE, JSON.stringify(presets, null, 2));
    } else await askServer(`${PATH}/changes`, { projectId: project, ...changes });
    lastFault = "";
    return "yes";
  } catch (error) {
    console.warn("[controlShared] saveToServer failed:", reasonOf(error));
    // Somebody has to see to it.
    const fault = error instanceof Refusal ? reasonOf(error) : "";
    if (fault && fault !== lastFault) showNotice(`New presets stay on this device: ${fault}`);
    lastFault = fault;
    return error instanceof Refusal && error.status === 413 ? "no" : "waits";
  }
}

/** Reads the presets in the folder. A file that cannot be read is left as it is. */
async function readFromFolder(): Promise<ServerRecord & { readonly [name: string]: unknown }> {
  if (!(await localProjectFS.hasFile(FILE))) return {};
  const record = await localProjectFS.readJSON(FILE);
  if (typeof record !== "object" || record === null) throw new Error(`${FILE} holds no presets`);
  return { ...record };
}
