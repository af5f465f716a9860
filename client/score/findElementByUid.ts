import { setUidResolver } from "../control/refs.ts";
import { writtenUid } from "../parser/cueId.ts";

/**
 * Finds the element that bears a uid: marked with it, named so by its cue text, or with the uid as its id. The
 * score stands before the page that lies over it, so it is searched first.
 */
export function findElementByUid(uid: string): Element | null {
  if (!uid) return null;
  // A uid is whatever a composer has typed, so it is compared and never put into a selector.
  const find = (selector: string, test: (element: Element) => boolean) =>
    Array.from(document.querySelectorAll(selector)).find(test) ?? null;
  return (
    find("[data-velmora-uid]", (element) => element.getAttribute("data-velmora-uid") === uid) ??
    find("[data-velmora], svg [id]", (element) => isNamedSo(element, uid)) ??
    document.getElementById(uid)
  );
}

function isNamedSo(element: Element, uid: string): boolean {
  const text = element.getAttribute("data-velmora") || element.id;
  if (!text.includes("uid") || !text.includes(uid)) return false;
  // These name the element that they control.
  if (/(?:^| )(?:ui|button)\(/.test(text)) return false;
  return writtenUid(text) === uid;
}

setUidResolver(findElementByUid);
