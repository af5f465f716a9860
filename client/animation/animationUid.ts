import type { CueValue } from "../parser/ast.ts";
import type { Manners } from "./elementBehaviour.ts";
import { velmoraAnimRegistry } from "./registry.ts";

/** Names given to cues without a `uid:`. They stay with their element, its id and kind, however often the cue fires. */
const given = new WeakMap<Element, Map<string, string>>();

/** The cue's `uid:`, else the element's id, else a name of its own. */
export function animationUid(
  el: Element,
  kind: string,
  { uid: written }: { readonly uid?: CueValue | undefined },
  { ignoresId }: Manners = {},
): string {
  const uid = typeof written === "string" || typeof written === "number" ? String(written).trim() : "";
  if (uid) return uid;
  const names = given.get(el) ?? new Map<string, string>();
  given.set(el, names);
  const key = `${kind} ${el.id}`;
  const known = names.get(key);
  if (known) return known;
  const name = !ignoresId && el.id ? freeName(el.id, kind) : freeName(`${kind}_${markOf(el)}`, kind);
  names.set(key, name);
  return name;
}

/** Every page reads a score in the same order, and so gives the same names: by them pages keep in step. */
function freeName(wanted: string, kind: string): string {
  const isFree = (name: string) => !velmoraAnimRegistry[name]?.el.isConnected;
  if (isFree(wanted)) return wanted;
  const base = `${wanted}_${kind}`;
  let name = base;
  for (let count = 2; !isFree(name); count++) name = `${base}_${count}`;
  return name;
}

/** Eight letters and digits for an element's id, or for its place within the nearest element that has one. */
function markOf(el: Element): string {
  let place = "";
  let at: Element | null = el;
  for (; at && !at.id; at = at.parentElement) {
    let index = 0;
    for (let before = at.previousElementSibling; before; before = before.previousElementSibling) index++;
    place += `/${index}`;
  }
  let hash = 0x811c9dc5;
  for (const letter of `${at?.id}${place}`) hash = (Math.imul(hash, 31) + (letter.codePointAt(0) ?? 0)) | 0;
  return (hash >>> 0).toString(36).padStart(8, "0");
}
