import type { CueParams } from "../parser/ast.ts";
import type { Manners } from "./elementBehaviour.ts";
import { velmoraAnimRegistry } from "./registry.ts";

/** Names given to cues without a `uid:`. They stay with their element and kind, however often the cue fires. */
const given = new WeakMap<Element, Map<string, string>>();

/** The cue's `uid:`, else the element's id, else a name of its own. */
export function animationUid(
  el: Element,
  kind: string,
  { uid: written }: CueParams,
  { ignoresId }: Manners = {},
): string {
  const uid = typeof written === "string" || typeof written === "number" ? String(written).trim() : "";
  if (uid) return uid;
  const names = given.get(el) ?? new Map<string, string>();
  given.set(el, names);
  const known = names.get(kind);
  if (known) return known;
  const random = `${kind}_${Math.random().toString(36).slice(2, 10).padEnd(8, "0")}`;
  const name = !ignoresId && el.id ? freeName(el, kind) : random;
  names.set(kind, name);
  return name;
}

/** Every page reads a score in the same order, and so gives the same names. */
function freeName(el: Element, kind: string): string {
  const isFree = (name: string) => !velmoraAnimRegistry[name]?.el.isConnected;
  if (isFree(el.id)) return el.id;
  const base = `${el.id}_${kind}`;
  let name = base;
  for (let count = 2; !isFree(name); count++) name = `${base}_${count}`;
  return name;
}
