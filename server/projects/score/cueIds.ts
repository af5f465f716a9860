import { CUE_PREFIX_RE } from "../../../client/parser/kinds/cueWords.ts";
import { applyChanges, type Change, type Drawing, findAttribute } from "../../../common/drawing/drawing.ts";

export interface NormalizedIds {
  /** The new text of the drawing. */
  readonly out: string;
  /** `from` is the beginning of the old id. */
  readonly renames: readonly { readonly from: string; readonly to: string }[];
  /** The beginnings of the ids that stay, since their element carries a cue text already. */
  readonly skipped: readonly string[];
}

/** Moves cue texts that stand in ids into "data-velmora", where they may be long and need not be unique. */
export function normalizeDslIdsInSvg({ text, byId }: Drawing): NormalizedIds {
  const used = new Set(byId.keys());
  const cues = [...byId].flatMap(([id, elements]) => (CUE_PREFIX_RE.test(id) ? elements : []));
  const renames: { from: string; to: string }[] = [];
  const skipped: string[] = [];
  const changes: Change[] = [];
  for (const { start, tagEnd, attributes } of cues.sort((a, b) => a.start - b.start)) {
    const id = findAttribute(text.slice(start, tagEnd), "id");
    if (!id) continue;
    const { value, quote } = id;
    const shown = value.slice(0, 80);
    if ("data-velmora" in attributes) {
      skipped.push(shown);
      continue;
    }
    const newId = chooseId(value, used);
    used.add(newId);
    renames.push({ from: shown, to: newId });
    changes.push({
      // The last blank before the old id becomes the one before the new id; an indented line stays indented.
      start: start + id.nameStart - 1,
      end: start + id.end,
      text: ` id=${quote}${newId}${quote} data-velmora=${quote}${value}${quote}`,
    });
  }
  return { out: applyChanges(text, changes), renames, skipped };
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
