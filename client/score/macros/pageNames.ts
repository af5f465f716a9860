import { writtenUids } from "../../parser/cueId.ts";
import { plainId } from "../../parser/speltNames.ts";
import { onProject } from "../../state/projectLife.ts";

const NAMES = /\s(?:id|inkscape:label|data-name|serif:id|data-velmora)\s*=\s*(?:"([^"]*)"|'([^']*)')/g;

/** By the address of a page, what its elements are called. */
const pages = new Map<string, ReadonlySet<string>>();

/** Takes down the names that a page's text gives, whether anybody opens it or not. */
export function notePageNames(address: string, text: string): void {
  const names = Array.from(text.matchAll(NAMES), ([, double, single]) => double ?? single ?? "");
  pages.set(address, new Set(names.flatMap((name) => [name, plainId(name), ...writtenUids(name)])));
}

/** Whether an element of any page of the project is called so. */
export const isOnAnyPage = (name: string): boolean => [...pages.values()].some((names) => names.has(name));

onProject("opening", () => pages.clear());
