/** What score pages and scripts may ask to be changed in a drawing. */
import { type AnyEdit, makeEdit } from "../../../client/parser/edits/makeEdit.ts";
import { type EditNote, noteEdit } from "../../../client/parser/edits/savedEdits.ts";
import { refuseMissing } from "../../../common/drawing/applyEdit.ts";
import type { Drawing } from "../../../common/drawing/drawing.ts";
import { RefusedEdit } from "../../../common/drawing/refusedEdit.ts";
import { type ElementPlace, setSvgElementAttrs } from "../../../common/drawing/spliceScore.ts";
import { isObject, type JsonObject } from "../../jsonObject.ts";
import { normalizeDslIdsInSvg } from "./cueIds.ts";
import { checkAttributes, checkMarkup } from "./safeMarkup.ts";

export interface Edited {
  /** The drawing's new text; null when there is nothing to write. */
  readonly svg: string | null;
  /** What the log says about it. */
  readonly done?: string;
  /** What the answer holds besides `ok`. */
  readonly answer?: object;
  /** What is to be remembered of it. */
  readonly note?: EditNote;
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
      const done = `"${oldId.slice(0, 60)}" → "${newId.slice(0, 60)}"`;
      return make({ edit: "patch-svg-id", oldId, newId }, done);
    },
  },

  "name-svg-elements": {
    tag: "[ElName]",
    failed: "[ElName] error:",
    read: ({ elements }) => {
      if (!Array.isArray(elements) || elements.length === 0 || !elements.every(isName)) {
        throw new RefusedEdit("elements need a place, a tag and an id each");
      }
      const done = `named ${elements.map(({ id }) => `#${id}`).join(", ")}`;
      return make({ edit: "name-svg-elements", elements }, done);
    },
  },

  "set-svg-attr": {
    tag: "[DSLAttr]",
    failed: "[DSLAttr] error:",
    read: ({ elementId, value, attribute, was, seen }) => {
      if (!isText(elementId)) throw new RefusedEdit("elementId is required");
      if (typeof value !== "string") throw new RefusedEdit("value must be a string");
      const change = {
        edit: "set-svg-attr" as const,
        elementId,
        value,
        attribute: attribute === "inkscape:label" ? ("inkscape:label" as const) : undefined,
        was: typeof was === "string" ? was : undefined,
        seen: isPlace(seen) ? seen : undefined,
      };
      const done = value ? `set data-velmora="${value.slice(0, 60)}"` : "removed data-velmora";
      return make(change, `#${elementId} → ${done}`);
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
      const change = { edit: "wrap-svg-element" as const, elementId, wrapperId, wrapperDsl };
      return make(change, `wrapped #${elementId} in <g id="${wrapperId}">`);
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
      const cue = isText(groupDsl) ? groupDsl : undefined;
      const done = `grouped [${elementIds.join(", ")}] → <g id="${groupId}">`;
      return make({ edit: "group-elements", elementIds, groupId, groupDsl: cue }, done);
    },
  },

  "insert-svg-elements": {
    tag: "[InsertSVG]",
    failed: "[InsertSVG] error:",
    read: ({ snippet }) => {
      if (!isText(snippet)) throw new RefusedEdit("snippet required");
      return (drawing, file) => {
        checkMarkup(snippet, drawing);
        return make({ edit: "insert-svg-elements", snippet }, `inserted ${snippet.length} chars`)(
          drawing,
          file,
        );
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
        const change = { edit: "upsert-extent-line" as const, hostId, groupId, markup: line };
        return make(change, `${line ? "upserted" : "removed"} ${groupId}`)(drawing, file);
      };
    },
  },
};

/** Makes one of the edits that the page makes as well, and notes it. */
function make(change: AnyEdit, done: string): ReturnType<Edit["read"]> {
  return (drawing, file) => ({
    svg: makeEdit(drawing, file, change),
    done,
    note: noteEdit(drawing, file, change),
  });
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
