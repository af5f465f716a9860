import { IN_ONE_GO } from "./limits.ts";

/** Whether JSON from a guest can be read while the room's clock waits. Thousands of empty lists take longer than a long text. */
export function isReadInOneGo(text: Buffer): boolean {
  if (text.length > IN_ONE_GO.bytes) return false;
  if (text.length <= IN_ONE_GO.parts) return true;
  let parts = 0;
  // The iterator of the bytes takes ten times as long.
  for (let at = 0; at < text.length; at++) if (text[at] === 0x5b || text[at] === 0x7b) parts++;
  return parts <= IN_ONE_GO.parts;
}
