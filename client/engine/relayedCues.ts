import type { Message } from "../../common/messages.ts";
import { onMessage } from "../core/room.ts";
import { findElementByUid } from "../score/findElementByUid.ts";
import { fireCue } from "./fireCue.ts";
import { handleStopCue } from "./stopCue.ts";

/** Another client has fired this cue. One that this page has fired itself since the last jump does not repeat. */
function fireWithOthers({ cueId }: Message<"cueTriggered"> | Message<"audio_cue">): void {
  fireCue(cueId, { isRemote: true });
}

/** A live coder's window has no score: what is written there runs on the pages that have one. */
function handleLivecodeExec({ cueExpr, targetId }: Message<"livecode_exec">): void {
  if (!cueExpr) return;
  const element = targetId ? findElementByUid(targetId) : null;
  if (targetId && !element) {
    console.warn(`[livecode_exec] Target not found: ${targetId}`);
    return;
  }
  console.log(`[livecode_exec] ${cueExpr}${targetId ? ` -> ${targetId}` : ""}`);
  fireCue(cueExpr, { force: true, element });
}

onMessage("cueTriggered", fireWithOthers);
onMessage("audio_cue", fireWithOthers);
onMessage("cueStop", ({ id = "cueStop" }) => handleStopCue(id));
onMessage("livecode_exec", handleLivecodeExec);
