import { CUE_PREFIX_RE } from "../../common/cueKeywords.ts";
import { type Attribute, decodeValue, readAttributes, readTags, type Tag } from "./markup.ts";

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
  const used = new Set<string>();
  const cues: { id: Attribute; tag: Tag; hasCue: boolean }[] = [];
  for (const tag of readTags(svg)) {
    if (tag.kind === "close") continue;
    const attributes = readAttributes(svg.slice(tag.start, tag.end));
    const id = attributes.find(({ name }) => name === "id");
    if (!id) continue;
    used.add(decodeValue(id.value));
    if (!CUE_PREFIX_RE.test(id.value)) continue;
    cues.push({ id, tag, hasCue: attributes.some(({ name }) => name === "data-velmora") });
  }
  const renames: { from: string; to: string }[] = [];
  const skipped: string[] = [];
  let out = "";
  let from = 0;
  for (const { id, tag, hasCue } of cues) {
    const { value, quote } = id;
    const shown = value.slice(0, 80);
    if (hasCue) {
      skipped.push(shown);
      continue;
    }
    const newId = chooseId(value, used);
    used.add(newId);
    renames.push({ from: shown, to: newId });
    // The last blank before the old id becomes the one before the new id; an indented line stays indented.
    const end = tag.start + id.end;
    const nameStart = svg.lastIndexOf("id", end - value.length - 2);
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
