import { makeListeners } from "../core/listeners.ts";
import type { CueOf } from "../parser/ast.ts";
import { parseCueToAST } from "../parser/parseCue.ts";
import { cueUid } from "./cueUid.ts";
import { allBehaviours, defineCue } from "./defineCue.ts";
import { stopAllSounds, stopSounds } from "./sounds.ts";

const stops = makeListeners<[uid: string | null]>("[stop] Who remembers what is over was not told:");

/** Called when everybody stops what runs under a uid, or everything. */
export const onStopped = stops.add;

/** Stops what runs under the uid that the cue names, or everything; also for the text of another client's cue. */
export function handleStopCue(cue: CueOf<"cueStop"> | string): void {
  const uid = typeof cue === "string" ? uidIn(cue.trim()) : cueUid(cue, null);
  stops.tell(uid || null);
  if (uid) stopSounds(uid);
  else stopAllSounds();
  for (const behaviour of allBehaviours()) {
    try {
      behaviour.stop?.(uid || null);
    } catch (error) {
      console.error("[stop] Something does not stop:", error);
    }
  }
}

function uidIn(text: string): string {
  if (text === "cueStop") return "";
  if (!/^(?:cue:)?stop\s*(?:\(|$)/i.test(text)) return text;
  const tree = parseCueToAST(text);
  return tree?.type === "cueStop" ? cueUid(tree, null) : "";
}

defineCue("cueStop", { fire: (cue) => handleStopCue(cue) });
