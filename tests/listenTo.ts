import { WebSocket } from "ws";
import type { AnyMessage, Message, MessageType } from "../common/messages.ts";
import type { Stage } from "./stage.ts";

/** Hears what the room says to those who play a project, from now on. */
export function listenTo(stage: Stage, project: string) {
  const heard: AnyMessage[] = [];
  const line = new WebSocket(`${stage.address.replace("http", "ws")}?beside=${encodeURIComponent(project)}`);
  line.on("message", (data) => heard.push(JSON.parse(String(data))));
  const all = <T extends MessageType>(type: T) =>
    heard.filter((message): message is Extract<AnyMessage, Message<T>> => message.type === type);

  return {
    all,
    /** Where the room was told to go, in world units. */
    jumps: () => all("jump").map(({ playheadX }) => Math.round(playheadX)),
    say: (message: AnyMessage) => line.send(JSON.stringify(message)),
    close: () => line.close(),
  };
}
