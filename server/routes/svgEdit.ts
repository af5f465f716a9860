/** The routes that edit a drawing: the cue editor and the upkeep notices of the score page call them. */
import type { FastifyInstance } from "fastify";
import { isObject, type JsonObject } from "../jsonObject.ts";
import { normalizeDslIdsInSvg } from "../projects/cueIds.ts";
import { assertSafeProjectName, RefusedPath } from "../projects/projectPaths.ts";
import { checkAttributes, checkCharacters, checkMarkup } from "../projects/safeMarkup.ts";
import type { Scores } from "../projects/scores.ts";
import {
  groupSvgElements,
  insertSvgElements,
  patchSvgId,
  RefusedEdit,
  setSvgDataAttr,
  setSvgElementAttrs,
  spliceExtentLine,
  wrapSvgElement,
} from "../projects/spliceScore.ts";
import { Refusal } from "./refusal.ts";

interface Edited {
  /** The drawing's new text; null when there is nothing to write. */
  readonly svg: string | null;
  /** What the log says about it. */
  readonly done?: string;
  /** What the answer holds besides `ok`. */
  readonly answer?: object;
}

/**
 * An edit has two steps. `read` tests the request before any drawing is opened; the function it
 * returns gets the drawing's text and throws when the edit cannot be made, so that nothing is
 * written.
 */
interface Edit {
  readonly tag: string;
  /** Begins the log line of an error. */
  readonly failed: string;
  /** Tests the request; what it returns makes the edit. */
  read(body: JsonObject): (svg: string, file: string) => Edited;
}

/**
 * Each key is the last part of a route's address, so a new entry here is a new route.
 */
const EDITS: Readonly<Record<string, Edit>> = {
  "normalize-dsl-ids": {
    tag: "[DSLEdit]",
    failed: "[DSLEdit] normalize-dsl-ids 500:",
    read: () => (svg) => {
      const { out, renames, skipped } = normalizeDslIdsInSvg(svg);
      // Without renames there is no new text and no log line, but the page still learns what was
      // skipped.
      if (renames.length === 0) return { svg: null, answer: { changed: 0, skipped } };
      const left = skipped.length > 0 ? ` (${skipped.length} skipped, already had data-velmora)` : "";
      return {
        svg: out,
        done: `normalized ${renames.length} DSL id(s) → data-velmora${left}`,
        answer: { changed: renames.length, renames, skipped },
      };
    },
  },

  "patch-svg-id": {
    tag: "[DSLEdit]",
    failed: "[DSLEdit] 500 error:",
    read: ({ oldId, newId }) => {
      if (!isText(oldId) || !isText(newId)) throw new Refusal(400, "oldId and newId are required strings");
      return (svg, file) => {
        const patched = patchSvgId(svg, oldId, newId);
        if (patched === null) {
          // The log gets at most 80 characters of the id, since a request may send one of any
          // length.
          console.warn(`[DSLEdit] id not found in ${file}: "${oldId.slice(0, 80)}"`);
          throw new Refusal(404, `id not found in ${file}`);
        }
        return { svg: patched, done: `"${oldId.slice(0, 60)}" → "${newId.slice(0, 60)}"` };
      };
    },
  },

  "set-svg-attr": {
    tag: "[DSLAttr]",
    failed: "[DSLAttr] error:",
    read: ({ elementId, value }) => {
      if (!isText(elementId)) throw new Refusal(400, "elementId is required");
      // An empty text is allowed here, unlike for the id: it removes the attribute.
      if (typeof value !== "string") throw new Refusal(400, "value must be a string");
      return (svg, file) => ({
        svg: setSvgDataAttr(svg, elementId, value) ?? missing(elementId, file),
        done: `#${elementId} → ${value ? `set data-velmora="${value.slice(0, 60)}"` : "removed data-velmora"}`,
      });
    },
  },

  "set-svg-el-attrs": {
    tag: "[ElAttrs]",
    failed: "[ElAttrs] error:",
    read: ({ elementId, attrs, textContent }) => {
      if (!isText(elementId)) throw new Refusal(400, "elementId is required");
      // The attributes may be left out, for a request that only changes the text.
      const wanted = attrs ?? {};
      if (!isObject(wanted)) throw new Refusal(400, "attrs must be an object");
      const keys = Object.keys(wanted).join(",");
      // An empty text counts as one too. This only decides what the log says; `textContent` itself
      // is passed on as it came.
      const hasText = textContent !== undefined && textContent !== null;
      return (svg, file) => {
        // The test needs the drawing as well as the attributes, so it cannot be made in the first
        // step.
        checkAttributes(wanted, svg);
        return {
          svg: setSvgElementAttrs(svg, elementId, wanted, textContent) ?? missing(elementId, file),
          done: `#${elementId} ← ${keys}${hasText ? " +text" : ""}`,
        };
      };
    },
  },

  "wrap-svg-element": {
    tag: "[DSLWrap]",
    failed: "[DSLWrap] error:",
    read: ({ elementId, wrapperId, wrapperDsl }) => {
      if (!isText(elementId) || !isText(wrapperId) || !isText(wrapperDsl)) {
        throw new Refusal(400, "elementId, wrapperId and wrapperDsl are required");
      }
      return (svg, file) => ({
        svg: wrapSvgElement(svg, elementId, wrapperId, wrapperDsl) ?? missing(elementId, file),
        done: `wrapped #${elementId} in <g id="${wrapperId}">`,
      });
    },
  },

  "group-elements": {
    tag: "[DSLGroup]",
    failed: "[DSLGroup] error:",
    read: ({ elementIds, groupId }) => {
      // A group needs at least two ids, and one empty or non-text id refuses the whole request.
      if (
        !Array.isArray(elementIds) ||
        elementIds.length < 2 ||
        !elementIds.every(isText) ||
        !isText(groupId)
      ) {
        throw new Refusal(400, "elementIds (≥2) and groupId are required");
      }
      return (svg, file) => {
        const grouped = groupSvgElements(svg, elementIds, groupId, file);
        // Grouping names its own reason for failing, where the other edits only return null.
        if (!grouped.ok) throw new Refusal(404, grouped.error);
        return { svg: grouped.svg, done: `grouped [${elementIds.join(", ")}] → <g id="${groupId}">` };
      };
    },
  },

  "insert-svg-elements": {
    tag: "[InsertSVG]",
    failed: "[InsertSVG] error:",
    read: ({ snippet }) => {
      if (!isText(snippet)) throw new Refusal(400, "snippet required");
      return (svg) => {
        // The result is not used: the test can stop the edit only by throwing, and so has to come
        // before the insertion.
        checkMarkup(snippet, svg);
        const inserted = insertSvgElements(svg, snippet);
        if (inserted === null) throw new Refusal(400, "no </svg> closing tag found");
        return { svg: inserted, done: `inserted ${snippet.length} chars` };
      };
    },
  },

  "upsert-extent-line": {
    tag: "[ExtentLine]",
    failed: "[ExtentLine] error:",
    read: ({ hostId, groupId, markup }) => {
      if (!isText(hostId) || !isText(groupId)) throw new Refusal(400, "hostId and groupId required");
      // Markup that is missing or no text counts as empty, which the log reports as a removal.
      const line = typeof markup === "string" ? markup : "";
      return (svg) => {
        checkMarkup(line, svg);
        const spliced = spliceExtentLine(svg, hostId, groupId, line);
        if (spliced === null) throw new Refusal(404, `element "${hostId}" not found`);
        return { svg: spliced, done: `${line ? "upserted" : "removed"} ${groupId}` };
      };
    },
  },
};

export function registerSvgEditRoutes(http: FastifyInstance, scores: Scores): void {
  for (const [name, edit] of Object.entries(EDITS)) {
    http.post<{ Params: { project: string } }>(`/api/project/:project/${name}`, async ({ params, body }) => {
      try {
        // An edit without an `answer` gives undefined here, which adds nothing, so the page just
        // gets `ok`.
        return { ok: true, ...(await run(edit, scores, params.project, isObject(body) ? body : {})) };
      } catch (error) {
        // The order matters. A refused edit is the request's fault and becomes a 400 with its own
        // message; a refusal already carries its status and passes unlogged. Only what is left is
        // logged as an error.
        if (error instanceof RefusedEdit) throw new Refusal(400, error.message);
        if (error instanceof Refusal) throw error;
        console.error(edit.failed, error);
        // A refused path keeps its message in the answer. Any other error goes on as it is.
        throw error instanceof RefusedPath ? new Refusal(500, error.message) : error;
      }
    });
  }
}

async function run(
  edit: Edit,
  scores: Scores,
  project: string,
  body: JsonObject,
): Promise<object | undefined> {
  // The project's name is tested before anything else is done with it.
  assertSafeProjectName(project);
  // This covers every text at the top level of the request, also those that the edit does not use.
  for (const value of Object.values(body)) if (typeof value === "string") checkCharacters(value);
  // Both this and the file's name are settled before the drawing is opened, so a bad request never
  // reaches `scores.edit`.
  const change = edit.read(body);
  const file = targetFile(body["file"]);
  // Set from within the callback, which is the only way for the log line and the answer to get
  // out. It stays undefined if the callback is not called.
  let edited: Edited | undefined;
  const isThere = await scores.edit(project, file, (svg) => {
    edited = change(svg, file);
    return edited.svg;
  });
  if (!isThere) throw new Refusal(404, `${file} not found`);
  // Logged after the edit has been awaited, so a failed one does not appear as done.
  if (edited?.done) console.log(`${edit.tag} ${project}: ${edited.done}`);
  return edited?.answer;
}

/** The drawing to edit: the score, another score file or a page. */
function targetFile(file: unknown): string {
  // A file that is missing, null or blank means "score.svg".
  const name = String(file ?? "").trim() || "score.svg";
  // "score-2.svg" and "pages/intro.svg" pass. "parts.svg" does not, nor does "pages/a/b.svg",
  // since no further slash may follow "pages/". The plain error is logged by the route as an
  // unexpected one.
  if (!/^(pages\/[\w.-]+|score[\w.-]*)\.svg$/.test(name)) throw new Error(`refusing to edit "${name}"`);
  return name;
}

/**
 * The return type `never` lets a call stand after `??` where a text is expected.
 */
function missing(elementId: string, file: string): never {
  throw new Refusal(404, `Element id="${elementId}" not found in ${file}`);
}

/**
 * Only the empty text is ruled out; one of spaces alone still passes.
 */
function isText(value: unknown): value is string {
  return typeof value === "string" && value !== "";
}
