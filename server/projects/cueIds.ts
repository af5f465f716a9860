import { CUE_PREFIX_RE } from "../../common/cueKeywords.ts";
import { decodeValue, readAttributes, readTags } from "./markup.ts";

export interface NormalizedIds {
  /** The new text of the drawing. */
  readonly out: string;
  /** `from` is the beginning of the old id. */
  readonly renames: readonly { readonly from: string; readonly to: string }[];
  /** The beginnings of the ids that stay, since their element carries a cue text already. */
  readonly skipped: readonly string[];
}

/** Moves cue texts that stand in ids into "data-velmora", where they may be long and need not be unique. */
export function normalizeDslIdsInSvg(svg: string): NormalizedIds {
  const ids = [...readTags(svg)].flatMap((tag) => {
    if (tag.kind === "close") return [];
    const attributes = readAttributes(svg.slice(tag.start, tag.end));
    const id = attributes.find(({ name }) => name === "id");
    const hasCue = attributes.some(({ name }) => name === "data-velmora");
    return id ? [{ ...id, hasCue, start: tag.start + id.start, end: tag.start + id.end }] : [];
  });
  const used = new Set(ids.map(({ value }) => decodeValue(value)));
  const renames: { from: string; to: string }[] = [];
  const skipped: string[] = [];
  let out = "";
  let from = 0;
  for (const { value, quote, hasCue, start, end } of ids) {
    if (!CUE_PREFIX_RE.test(value)) continue;
    const shown = value.slice(0, 80);
    if (hasCue) {
      skipped.push(shown);
      continue;
    }
    const newId = chooseId(value, used);
    used.add(newId);
    renames.push({ from: shown, to: newId });
    // The last blank before the old id becomes the one before the new id; an indented line stays indented.
    const nameStart = start + (/^\s*/.exec(svg.slice(start, end))?.[0].length ?? 0);
    out += `${svg.slice(from, nameStart - 1)} id=${quote}${newId}${quote} data-velmora=${quote}${value}${quote}`;
    from = end;
  }
  return { out: out + svg.slice(from), renames, skipped };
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
