/** The routes that edit a drawing: the cue editor and the upkeep notices of the score page call them. */
import type { FastifyInstance } from "fastify";
import { RefusedEdit } from "../../../common/drawing/refusedEdit.ts";
import { isObject, type JsonObject } from "../../jsonObject.ts";
import { assertSafeProjectName, RefusedPath } from "../../projects/projectPaths.ts";
import type { EditedDrawing } from "../../projects/score/drawingTasks.ts";
import { checkCharacters } from "../../projects/score/safeMarkup.ts";
import { EDITS } from "../../projects/score/scoreEdits.ts";
import type { EditDrawing, Scores } from "../../projects/score/scores.ts";
import { Refusal } from "../requests/refusal.ts";

export function registerSvgEditRoutes(http: FastifyInstance, scores: Scores, editDrawing: EditDrawing): void {
  for (const [name, edit] of Object.entries(EDITS)) {
    http.post<{ Params: { project: string } }>(
      `/api/project/:project/${name}`,
      async ({ params, body, ip }) => {
        try {
          return { ok: true, ...(await run(name, params.project, isObject(body) ? body : {}, ip)) };
        } catch (error) {
          if (error instanceof RefusedEdit) {
            if (error.warning) console.warn(error.warning);
            throw new Refusal(error.status, error.message);
          }
          console.error(edit.failed, error);
          throw error instanceof RefusedPath ? new Refusal(500, error.message) : error;
        }
      },
    );
  }

  async function run(
    name: string,
    project: string,
    body: JsonObject,
    editor: string,
  ): Promise<object | undefined> {
    assertSafeProjectName(project);
    for (const value of Object.values(body)) if (typeof value === "string") checkCharacters(value);
    EDITS[name]?.read(body);
    const file = targetFile(body["file"]);
    let edited: EditedDrawing | undefined;
    const change = async (path: string) => {
      edited = await editDrawing({ name, body, file, path });
      return edited;
    };
    const isThere = await scores.edit(project, file, change, editor);
    if (!isThere) throw new RefusedEdit(`${file} not found`, 404);
    if (edited?.done) console.log(`${EDITS[name]?.tag} ${project}: ${edited.done}`);
    return edited?.answer;
  }
}

/** The drawing to edit: the score, another score file or a page. */
function targetFile(file: unknown): string {
  const name = String(file ?? "").trim() || "score.svg";
  if (!/^(pages\/[\w.-]+|score[\w.-]*)\.svg$/.test(name)) throw new Error(`refusing to edit "${name}"`);
  return name;
}
