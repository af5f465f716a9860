import { onMessage } from "../core/room.ts";
import { fireCue } from "./fireCue.ts";
import { handleStopCue } from "./stopCue.ts";

/** Cues that another client has fired. One that this page has fired itself since the last jump does not repeat. */
onMessage("cueTriggered", ({ cueId }) => void fireCue(cueId, { isRemote: true }));
onMessage("cueStop", ({ id = "cueStop" }) => handleStopCue(id));
