import { setUidResolver } from "../control/refs.ts";
import { cuesIn, writtenUid } from "../parser/cueId.ts";
import { drawnNameOf } from "./drawnName.ts";

/** Elements by what names them, each kind of name a map of its own. The first to bear a name keeps it. */
interface UidIndex {
  readonly marked: ReadonlyMap<string, Element>;
  readonly named: ReadonlyMap<string, Element>;
  readonly drawn: ReadonlyMap<string, Element>;
}

let index: UidIndex | null = null;
const changes = new MutationObserver(forget);

/**
 * Finds the element that bears a uid: marked with it, named so by one of its cues, with the uid as its id, or called so
 * in the drawing program. The score stands before the page that lies over it, so its elements come first. However many
 * uids are asked for, the document is read once, until it changes.
 */
export function findElementByUid(uid: string): Element | null {
  return findBearer(uid) ?? readIndex().drawn.get(uid) ?? null;
}

/** The element of a uid, but not by its name in the drawing program: no signal is sent under that. */
function findBearer(uid: string): Element | null {
  if (!uid) return null;
  const { marked, named } = readIndex();
  return marked.get(uid) ?? named.get(uid) ?? document.getElementById(uid);
}

/** The names that cues have given to their elements. */
export function writtenUids(): readonly string[] {
  return [...readIndex().named.keys()];
}

function readIndex(): UidIndex {
  if (changes.takeRecords().length > 0) forget();
  index ??= readUids();
  return index;
}

function forget(): void {
  index = null;
  // Nobody pays for an observer while nobody looks for an element.
  changes.disconnect();
}

function readUids(): UidIndex {
  const attributeFilter = ["data-velmora-uid", "data-velmora", "id"];
  changes.observe(document, { subtree: true, childList: true, attributeFilter });
  const marked = new Map<string, Element>();
  for (const element of document.querySelectorAll("[data-velmora-uid]"))
    addFirst(marked, element.getAttribute("data-velmora-uid"), element);
  const named = new Map<string, Element>();
  const drawn = new Map<string, Element>();
  for (const element of document.querySelectorAll("[data-velmora], svg [id]")) {
    addFirst(drawn, drawnNameOf(element), element);
    const text = element.getAttribute("data-velmora") || element.id;
    if (!text.includes("uid")) continue;
    for (const cue of cuesIn(text)) if (!NAMES_ANOTHER.test(cue)) addFirst(named, writtenUid(cue), element);
  }
  return { marked, named, drawn };
}

/** Cues whose uid is that of the element they control. */
const NAMES_ANOTHER = /^(?:cue:)?(?:ui|button)\s*\(/i;

function addFirst(elements: Map<string, Element>, uid: string | null, element: Element): void {
  if (uid && !elements.has(uid)) elements.set(uid, element);
}

setUidResolver(findBearer);
