import { makeListeners } from "../core/listeners.ts";
import type { CueOf } from "../parser/ast.ts";
import { parseCueToAST } from "../parser/parseCue.ts";
import { cueUid } from "./cueUid.ts";
import { registerCueHandler } from "./handlers.ts";
import { stopAllSounds, stopSounds } from "./sounds.ts";

const stops = makeListeners<[uid: string | null]>("[stop] Something does not stop:");

/** Lets what is no sound stop as well: a film, a text, an animation. Without a uid, all of them. */
export const onStopCue = stops.add;

/** Stops what runs under the uid that the cue names, or everything; also for the text of another client's cue. */
export function handleStopCue(cue: CueOf<"cueStop"> | string): void {
  const uid = typeof cue === "string" ? uidIn(cue.trim()) : cueUid(cue, null);
  if (uid) stopSounds(uid);
  else stopAllSounds();
  stops.tell(uid || null);
}

function uidIn(text: string): string {
  if (text === "cueStop") return "";
  if (!/^(?:cue:)?stop\s*(?:\(|$)/i.test(text)) return text;
  const tree = parseCueToAST(text);
  return tree?.type === "cueStop" ? cueUid(tree, null) : "";
}

registerCueHandler("cueStop", (cue) => handleStopCue(cue));
