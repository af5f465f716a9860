import { CUE_PREFIX_RE } from "../../../client/parser/kinds/cueWords.ts";
import { renameElements } from "../../../client/parser/renameElements.ts";
import {
  applyChanges,
  type Change,
  type Drawing,
  findAttribute,
  readDrawing,
} from "../../../common/drawing/drawing.ts";

export interface NormalizedIds {
  /** The new text of the drawing. */
  readonly out: string;
  /** `from` is the beginning of the old id. */
  readonly renames: readonly { readonly from: string; readonly to: string }[];
  /** The beginnings of the ids that stay, since their element carries a cue text already. */
  readonly skipped: readonly string[];
}

/** Moves cue texts that stand in ids into "data-velmora", where they may be long and need not be unique. */
export function normalizeDslIdsInSvg({ text, elements, byId }: Drawing): NormalizedIds {
  const used = new Set(byId.keys());
  const renames: { from: string; to: string }[] = [];
  const skipped: string[] = [];
  const cues: Change[] = [];
  const newIds = new Map<number, string>();
  for (const [place, { start, tagEnd, attributes }] of elements.entries()) {
    const id = CUE_PREFIX_RE.test(attributes["id"] ?? "") && findAttribute(text.slice(start, tagEnd), "id");
    if (!id) continue;
    const { value, quote } = id;
    const shown = value.slice(0, 80);
    if ("data-velmora" in attributes) {
      skipped.push(shown);
      continue;
    }
    const newId = chooseId(value, used);
    used.add(newId);
    newIds.set(place, newId);
    renames.push({ from: shown, to: newId });
    const behind = start + id.end;
    cues.push({ start: behind, end: behind, text: ` data-velmora=${quote}${value}${quote}` });
  }
  if (renames.length === 0) return { out: text, renames, skipped };
  // Read anew, so that the cues follow which name each other's elements.
  const cued = readDrawing(applyChanges(text, cues));
  const renamed = new Map(Array.from(newIds, ([place, id]) => [cued.elements[place]!, id]));
  return { out: renameElements(cued, renamed), renames, skipped };
}

/** The cue's own uid when it is free. */
function chooseId(cueText: string, used: ReadonlySet<string>): string {
  const uid = /\buid\s*:\s*([\w.-]+)/.exec(cueText)?.[1];
  if (uid && !used.has(uid)) return uid;
  let id: string;
  do id = `vlm-${Math.random().toString(36).slice(2, 8).padEnd(6, "0")}`;
  while (used.has(id));
  return id;
}
