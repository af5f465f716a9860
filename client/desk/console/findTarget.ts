import { velmoraAnimRegistry } from "../../animation/registry.ts";
import { findElementByUid } from "../../score/findElementByUid.ts";

/** The element of an animation's uid, else the one that bears the name. */
export function findTarget(name: string): Element | null {
  const found = velmoraAnimRegistry[name]?.el ?? findElementByUid(name);
  // Buttons of the page have ids as well.
  return found instanceof SVGElement ? found : null;
}

/** For a name that nothing bears: the first animation whose uid contains it. */
export function findUidWith(part: string): string | undefined {
  return Object.keys(velmoraAnimRegistry).find((uid) => uid.includes(part));
}
