import { tabStorage } from "../../../core/storage.ts";

/** The element whose cue is edited next, once the drawing that holds it has been opened. */
const KEY = "velmora_editNext";

export function editedNext(): string | null {
  return tabStorage.get(KEY);
}

/** To be called before the drawing is opened anew. */
export function editNext(key: string | null): void {
  tabStorage.set(KEY, key);
}
