/** What score pages and scripts may ask to be changed in a drawing. */
import { readFileSync } from "node:fs";
import { patchSvgId } from "../../../client/parser/patchSvgId.ts";
import { applyEdit, refuseMissing } from "../../../common/drawing/applyEdit.ts";
import { type CueSaved, cueSavedBy, cueTextOf } from "../../../common/drawing/cueSaved.ts";
import { type Drawing, readDrawing } from "../../../common/drawing/drawing.ts";
import { decodeDrawing } from "../../../common/drawing/drawingText.ts";
import { elementKey } from "../../../common/drawing/elementKey.ts";
import { RefusedEdit } from "../../../common/drawing/refusedEdit.ts";
import { type ElementPlace, setSvgElementAttrs } from "../../../common/drawing/spliceScore.ts";
import { isObject, type JsonObject } from "../../jsonObject.ts";
import { normalizeDslIdsInSvg } from "./cueIds.ts";
import { checkAttributes, checkMarkup } from "./safeMarkup.ts";

interface Edited {
  /** The drawing's new text; null when there is nothing to write. */
  readonly svg: string | null;
  /** What the log says about it. */
  readonly done?: string;
  /** What the answer holds besides `ok`. */
  readonly answer?: object;
  readonly cueSaved?: CueSaved;
}

export interface Edit {
  readonly tag: string;
  /** Begins the log line of an error. */
  readonly failed: string;
  /** Tests the request; what it returns makes the edit. */
  read(body: JsonObject): (drawing: Drawing, file: string) => Edited;
}

/** By the name of their route. */
export const EDITS: Readonly<Record<string, Edit>> = {
  "normalize-dsl-ids": {
    tag: "[DSLEdit]",
    failed: "[DSLEdit] normalize-dsl-ids 500:",
    read: () => (drawing) => {
      const { out, renames, skipped } = normalizeDslIdsInSvg(drawing);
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
      if (!isText(oldId) || !isText(newId)) throw new RefusedEdit("oldId and newId are required strings");
      return (drawing, file) => ({
        svg: patchSvgId(drawing, file, { oldId, newId }),
        done: `"${oldId.slice(0, 60)}" → "${newId.slice(0, 60)}"`,
      });
    },
  },

  "name-svg-elements": {
    tag: "[ElName]",
    failed: "[ElName] error:",
    read: ({ elements }) => {
      if (!Array.isArray(elements) || elements.length === 0 || !elements.every(isName)) {
        throw new RefusedEdit("elements need a place, a tag and an id each");
      }
      return (drawing, file) => ({
        svg: applyEdit(drawing, file, { edit: "name-svg-elements", elements }),
        done: `named ${elements.map(({ id }) => `#${id}`).join(", ")}`,
      });
    },
  },

  "set-svg-attr": {
    tag: "[DSLAttr]",
    failed: "[DSLAttr] error:",
    read: ({ elementId, value, was, seen }) => {
      if (!isText(elementId)) throw new RefusedEdit("elementId is required");
      if (typeof value !== "string") throw new RefusedEdit("value must be a string");
      const change = {
        edit: "set-svg-attr" as const,
        elementId,
        value,
        was: typeof was === "string" ? was : undefined,
        seen: isPlace(seen) ? seen : undefined,
      };
      const done = value ? `set data-velmora="${value.slice(0, 60)}"` : "removed data-velmora";
      return (drawing, file) => ({
        svg: applyEdit(drawing, file, change),
        done: `#${elementId} → ${done}`,
        cueSaved: cueSavedBy(drawing, file, change),
      });
    },
  },

  "set-svg-el-attrs": {
    tag: "[ElAttrs]",
    failed: "[ElAttrs] error:",
    read: ({ elementId, attrs, textContent }) => {
      if (!isText(elementId)) throw new RefusedEdit("elementId is required");
      const wanted = attrs ?? {};
      if (!isObject(wanted)) throw new RefusedEdit("attrs must be an object");
      const keys = Object.keys(wanted).join(",");
      const hasText = textContent !== undefined && textContent !== null;
      return (drawing, file) => {
        checkAttributes(wanted, drawing);
        return {
          svg: setSvgElementAttrs(drawing, elementId, wanted, textContent) ?? refuseMissing(elementId, file),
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
        throw new RefusedEdit("elementId, wrapperId and wrapperDsl are required");
      }
      return (drawing, file) => ({
        svg: applyEdit(drawing, file, { edit: "wrap-svg-element", elementId, wrapperId, wrapperDsl }),
        done: `wrapped #${elementId} in <g id="${wrapperId}">`,
      });
    },
  },

  "group-elements": {
    tag: "[DSLGroup]",
    failed: "[DSLGroup] error:",
    read: ({ elementIds, groupId, groupDsl }) => {
      if (
        !Array.isArray(elementIds) ||
        elementIds.length < 2 ||
        !elementIds.every(isText) ||
        !isText(groupId)
      ) {
        throw new RefusedEdit("elementIds (≥2) and groupId are required");
      }
      return (drawing, file) => ({
        svg: applyEdit(drawing, file, {
          edit: "group-elements",
          elementIds,
          groupId,
          groupDsl: isText(groupDsl) ? groupDsl : undefined,
        }),
        done: `grouped [${elementIds.join(", ")}] → <g id="${groupId}">`,
      });
    },
  },

  "insert-svg-elements": {
    tag: "[InsertSVG]",
    failed: "[InsertSVG] error:",
    read: ({ snippet }) => {
      if (!isText(snippet)) throw new RefusedEdit("snippet required");
      return (drawing, file) => {
        checkMarkup(snippet, drawing);
        return {
          svg: applyEdit(drawing, file, { edit: "insert-svg-elements", snippet }),
          done: `inserted ${snippet.length} chars`,
        };
      };
    },
  },

  "upsert-extent-line": {
    tag: "[ExtentLine]",
    failed: "[ExtentLine] error:",
    read: ({ hostId, groupId, markup }) => {
      if (!isText(hostId) || !isText(groupId)) throw new RefusedEdit("hostId and groupId required");
      const line = typeof markup === "string" ? markup : "";
      return (drawing, file) => {
        checkMarkup(line, drawing);
        return {
          svg: applyEdit(drawing, file, { edit: "upsert-extent-line", hostId, groupId, markup: line }),
          done: `${line ? "upserted" : "removed"} ${groupId}`,
        };
      };
    },
  },
};

/** No edit, and no route asks it: what stands in the cue texts of some elements, by their keys. */
export const CUES_OF = "cues-of";

function readCues(drawing: Drawing, file: string, keys: unknown): Record<string, string> {
  const wanted = new Set(Array.isArray(keys) ? keys : []);
  const found = drawing.elements.map(
    (element, place) => [elementKey(drawing, element, place, file), cueTextOf(element)] as const,
  );
  return Object.fromEntries(found.filter(([key]) => wanted.has(key)));
}

export interface EditTask {
  readonly name: string;
  readonly body: JsonObject;
  /** The drawing's name in its project. */
  readonly file: string;
  /** Where it lies. */
  readonly path: string;
}

export interface EditedDrawing extends Omit<Edited, "svg"> {
  /** Null when there is nothing to write. */
  readonly bytes: Uint8Array | null;
}

export function editDrawing({ name, body, file, path }: EditTask): EditedDrawing {
  const change: ReturnType<Edit["read"]> | undefined =
    name === CUES_OF
      ? (drawing) => ({ svg: null, answer: readCues(drawing, file, body["keys"]) })
      : EDITS[name]?.read(body);
  if (!change) throw new Error(`There is no edit "${name}".`);
  const { text, encode } = decodeDrawing(readFileSync(path), file);
  const { svg, ...said } = change(readDrawing(text), file);
  return { ...said, bytes: svg === null ? null : encode(svg) };
}

function isName(value: unknown): value is ElementPlace & { id: string } {
  return isPlace(value) && "id" in value && isText(value.id) && /^[\w.-]+$/.test(value.id);
}

function isPlace(value: unknown): value is ElementPlace {
  return isObject(value) && typeof value["place"] === "number" && isText(value["tag"]);
}

function isText(value: unknown): value is string {
  return typeof value === "string" && value !== "";
}
