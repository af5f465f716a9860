import type { MessageFields } from "../../../common/messages.ts";
import { onConnect, onMessage, send } from "../../core/room.ts";
import { logOutput } from "./consoleLog.ts";

/** A room that speaks this long after a line was sent has heard of it. */
const HEARD_MS = 1000;

interface SentLine {
  readonly text: string;
  readonly at: number;
}

/** What is sent on a connection that has died goes nowhere, and nobody says so at the time. */
let unheard: readonly SentLine[] = [];

/** Has the pages with a score run a line; answers whether it went out. Lost on the way, it is told in the log. */
export function sendLine(line: MessageFields<"livecode_exec">, text: string): boolean {
  const isSent = send("livecode_exec", line);
  if (isSent) unheard = [...unheard, { text, at: performance.now() }];
  return isSent;
}

onMessage("sync", () => {
  const heard = performance.now() - HEARD_MS;
  unheard = unheard.filter(({ at }) => at > heard);
});
onConnect(() => {
  for (const { text } of unheard) logOutput(`may be lost, the connection broke off: ${text}`, "err");
  unheard = [];
});
