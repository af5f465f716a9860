import type { Message } from "../../common/messages.ts";
import { asTold } from "../core/happening.ts";
import { onMessage } from "../core/room.ts";
import { fireCue } from "./fireCue.ts";
import { handleStopCue } from "./stopCue.ts";

/** Fires a cue that another client has fired. A text that this page has fired itself since the last jump does not repeat. */
function fireWithOthers({ cueId }: Message<"cueTriggered"> | Message<"audio_cue">): void {
  asTold(() => fireCue(cueId));
}

onMessage("cueTriggered", fireWithOthers);
onMessage("audio_cue", fireWithOthers);
onMessage("cueStop", ({ id = "cueStop" }) => handleStopCue(id));
