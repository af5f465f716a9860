import type { Message } from "../../../common/messages.ts";
import { onMessage } from "../../core/room.ts";
import { project } from "../../state/project.ts";
import { onRemind } from "./remindRoom.ts";

/** Takes up how often the room has met the cues that count it, on joining its project. A new server is told instead. */
export function onRoomPasses(
  take: (passes: Message<"repeat_state_map">) => void,
  tellAgain: () => void,
): void {
  onMessage("repeat_state_map", (message) => {
    if (message.project && message.project === project.currentProject) take(message);
  });
  onRemind(tellAgain);
}
