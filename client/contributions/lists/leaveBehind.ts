import { randomSuffix } from "../../../common/randomSuffix.ts";
import { storage } from "../../core/storage.ts";
import type { OwnChange } from "./listItem.ts";

/** What a page has not been able to say, for each project. */
type Left<Item> = readonly (readonly [project: string, changes: readonly OwnChange<Item>[]])[];

const PAGE_ID = randomSuffix();

/**
 * Keeps what a page has not said for the next page of this browser, whenever that comes. The answer is what earlier ones
 * have left. A page out of sight can be ended without a word, so it leaves everything there until it is seen again.
 */
export function leaveBehind<Item>(key: string, read: () => Left<Item>): Left<Item> {
  const found = Object.values(readPages<Item>(storage.get(key))).flat();
  storage.set(key, null);

  function leave(left: Left<Item>): void {
    const { [PAGE_ID]: _, ...others } = readPages<Item>(storage.get(key));
    const isAnything = left.some(([, changes]) => changes.length > 0);
    const pages = isAnything ? { ...others, [PAGE_ID]: left } : others;
    storage.set(key, Object.keys(pages).length > 0 ? JSON.stringify(pages) : null);
  }
  document.addEventListener("visibilitychange", () => leave(document.hidden ? read() : []));
  addEventListener("pagehide", () => leave(read()));
  return found;
}

/** Only pages of this server write under the key. */
function readPages<Item>(text: string | null): Readonly<Record<string, Left<Item>>> {
  try {
    return text ? JSON.parse(text) : {};
  } catch {
    return {};
  }
}
