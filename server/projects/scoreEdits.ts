/** What score pages and scripts may ask to be changed in a drawing. */
import { readFileSync } from "node:fs";
import { type Drawing, readDrawing } from "../../common/drawing/drawing.ts";
import { RefusedEdit } from "../../common/drawing/refusedEdit.ts";
import {
  groupSvgElements,
  insertSvgElements,
  type NamelessElement,
  nameSvgElements,
  patchSvgId,
  setSvgDataAttr,
  setSvgElementAttrs,
  spliceExtentLine,
  wrapSvgElement,
} from "../../common/drawing/spliceScore.ts";
import { isObject, type JsonObject } from "../jsonObject.ts";
import { normalizeDslIdsInSvg } from "./cueIds.ts";
import { checkAttributes, checkMarkup } from "./safeMarkup.ts";

interface Edited {
  /** The drawing's new text; null when there is nothing to write. */
  readonly svg: string | null;
  /** What the log says about it. */
  readonly done?: string;
  /** What the answer holds besides `ok`. */
  readonly answer?: object;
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
      return (drawing, file) => {
        const patched = patchSvgId(drawing, oldId, newId);
        if (patched === null) {
          const problem = `id not found in ${file}`;
          throw new RefusedEdit(problem, 404, `[DSLEdit] ${problem}: "${oldId.slice(0, 80)}"`);
        }
        return { svg: patched, done: `"${oldId.slice(0, 60)}" → "${newId.slice(0, 60)}"` };
      };
    },
  },

  "name-svg-elements": {
    tag: "[ElName]",
    failed: "[ElName] error:",
    read: ({ elements }) => {
      if (!Array.isArray(elements) || elements.length === 0 || !elements.every(isName)) {
        throw new RefusedEdit("elements need a place, a tag and an id each");
      }
      return (drawing) => {
        const svg = nameSvgElements(drawing, elements);
        if (svg === null) throw new RefusedEdit("The drawing has been changed in the meantime.", 409);
        return { svg, done: `named ${elements.map(({ id }) => `#${id}`).join(", ")}` };
      };
    },
  },

  "set-svg-attr": {
    tag: "[DSLAttr]",
    failed: "[DSLAttr] error:",
    read: ({ elementId, value, was }) => {
      if (!isText(elementId)) throw new RefusedEdit("elementId is required");
      if (typeof value !== "string") throw new RefusedEdit("value must be a string");
      return (drawing, file) => {
        const svg = setSvgDataAttr(drawing, elementId, value) ?? missing(elementId, file);
        // Who has begun with another text would undo what somebody else has written since.
        const found = drawing.byId.get(elementId)?.[0]?.attributes["data-velmora"] ?? "";
        if (typeof was === "string" && was !== found) {
          throw new RefusedEdit("Somebody has changed this cue in the meantime.", 409);
        }
        const done = value ? `set data-velmora="${value.slice(0, 60)}"` : "removed data-velmora";
        return { svg, done: `#${elementId} → ${done}` };
      };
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
          svg: setSvgElementAttrs(drawing, elementId, wanted, textContent) ?? missing(elementId, file),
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
        svg: wrapSvgElement(drawing, elementId, wrapperId, wrapperDsl) ?? missing(elementId, file),
        done: `wrapped #${elementId} in <g id="${wrapperId}">`,
      });
    },
  },

  "group-elements": {
    tag: "[DSLGroup]",
    failed: "[DSLGroup] error:",
    read: ({ elementIds, groupId }) => {
      if (
        !Array.isArray(elementIds) ||
        elementIds.length < 2 ||
        !elementIds.every(isText) ||
        !isText(groupId)
      ) {
        throw new RefusedEdit("elementIds (≥2) and groupId are required");
      }
      return (drawing, file) => {
        const grouped = groupSvgElements(drawing, elementIds, groupId, file);
        if (!grouped.ok) throw new RefusedEdit(grouped.error, 404);
        return { svg: grouped.svg, done: `grouped [${elementIds.join(", ")}] → <g id="${groupId}">` };
      };
    },
  },

  "insert-svg-elements": {
    tag: "[InsertSVG]",
    failed: "[InsertSVG] error:",
    read: ({ snippet }) => {
      if (!isText(snippet)) throw new RefusedEdit("snippet required");
      return (drawing) => {
        checkMarkup(snippet, drawing);
        const inserted = insertSvgElements(drawing, snippet);
        if (inserted === null) throw new RefusedEdit("no </svg> closing tag found");
        return { svg: inserted, done: `inserted ${snippet.length} chars` };
      };
    },
  },

  "upsert-extent-line": {
    tag: "[ExtentLine]",
    failed: "[ExtentLine] error:",
    read: ({ hostId, groupId, markup }) => {
      if (!isText(hostId) || !isText(groupId)) throw new RefusedEdit("hostId and groupId required");
      const line = typeof markup === "string" ? markup : "";
      return (drawing) => {
        checkMarkup(line, drawing);
        const spliced = spliceExtentLine(drawing, hostId, groupId, line);
        if (spliced === null) throw new RefusedEdit(`element "${hostId}" not found`, 404);
        return { svg: spliced, done: `${line ? "upserted" : "removed"} ${groupId}` };
      };
    },
  },
};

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
  const change = EDITS[name]?.read(body);
  if (!change) throw new Error(`There is no edit "${name}".`);
  const { svg, ...said } = change(readDrawing(decode(readFileSync(path), file)), file);
  return { ...said, bytes: svg === null ? null : new TextEncoder().encode(svg) };
}

/** Keeps a byte-order mark as a character, so that it is written back. */
function decode(bytes: Uint8Array, file: string): string {
  try {
    return new TextDecoder("utf-8", { fatal: true, ignoreBOM: true }).decode(bytes);
  } catch {
    throw new Error(`${file} is not saved as UTF-8. Save it so in your drawing program, then try again.`);
  }
}

function missing(elementId: string, file: string): never {
  throw new RefusedEdit(`Element id="${elementId}" not found in ${file}`, 404);
}

function isName(value: unknown): value is NamelessElement & { id: string } {
  return (
    isObject(value) &&
    typeof value["place"] === "number" &&
    isText(value["tag"]) &&
    /^[\w.-]+$/.test(String(value["id"]))
  );
}

function isText(value: unknown): value is string {
  return typeof value === "string" && value !== "";
}
