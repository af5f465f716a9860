import type { MessageFields } from "../../../common/messages.ts";
import { onConnect, send } from "../../core/room.ts";
import { keepUnheard } from "../../core/unheard.ts";
import { logOutput } from "./consoleLog.ts";

const unheard = keepUnheard<{ readonly text: string }>();

/** Has the pages with a score run a line; answers whether it went out. Lost on the way, it is told in the log. */
export function sendLine(line: MessageFields<"livecode_exec">, text: string): boolean {
  const isSent = send("livecode_exec", line);
  if (isSent) unheard.add({ text }, isSent);
  return isSent;
}

onConnect(() => {
  for (const { text } of unheard.all()) logOutput(`may be lost, the connection broke off: ${text}`, "err");
  unheard.clear();
});
