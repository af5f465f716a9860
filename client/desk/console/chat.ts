/*
 * Sends chat messages to the room and shows them in one log with those that come in. An own line
 * is written at once, whether or not it could be sent. A line that went out waits in the unheard
 * ones with what the send returned, and if it still stands there at the next connection, it is
 * marked as perhaps lost.
 */
import { onConnect, onMessage, send } from "../../core/room.ts";
import { keepUnheard } from "../../core/unheard.ts";
import { identity, ownColor } from "../../state/identity.ts";
import { project } from "../../state/project.ts";
import { element } from "../../ui/element.ts";
import { clientDot } from "../clients/clientDot.ts";
import { UNKNOWN_COLOR } from "./ownBuffer.ts";

/** Words between performers. They are kept nowhere. */
const MOST_LINES = 200;

export const chatLines = element("div", { class: "livecode-chat", role: "log", "aria-label": "Chat" });
export const chatInput = element("input", {
  type: "text",
  placeholder: "message...",
  "aria-label": "Message",
  autocomplete: "off",
});

const unheard = keepUnheard<HTMLElement>();

function sendChatMessage(text: string): void {
  if (!text) return;
  const { localClientName } = identity;
  const clientColor = ownColor(UNKNOWN_COLOR);
  const isSent = send("livecode_chat", {
    project: project.currentProject || "unknown",
    text,
    clientName: localClientName || "unknown",
    clientColor,
  });
  // Written also when the sending failed, since the input is emptied either way and the words
  // would be gone.
  const line = appendChatLine(localClientName || "me", text, clientColor);
  if (isSent) unheard.add(line, isSent);
  else line.append(" (not sent: no connection)");
}

function appendChatLine(name: string, text: string, color?: string | null): HTMLElement {
  const line = element("div", {}, ...(color ? [clientDot(color)] : []), element("b", {}, name), ` ${text}`);
  chatLines.append(line);
  while (chatLines.childElementCount > MOST_LINES) chatLines.firstElementChild?.remove();
  chatLines.scrollTop = chatLines.scrollHeight;
  return line;
}

onConnect(() => {
  for (const line of unheard.all()) line.append(" (may be lost, the connection broke off)");
  // Without this, a second reconnection would mark the same lines again.
  unheard.clear();
});

chatInput.addEventListener("keydown", (event) => {
  // During composition, Enter confirms the characters being composed and must not send half a
  // word.
  if (event.key !== "Enter" || event.shiftKey || event.isComposing) return;
  event.preventDefault();
  sendChatMessage(chatInput.value.trim());
  chatInput.value = "";
});
onMessage("livecode_chat", ({ clientName, text, clientColor }) => {
  // A message without a name or a text leaves no line.
  if (clientName && text) appendChatLine(clientName, text, clientColor);
});
