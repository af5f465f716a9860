import { onMessage, send } from "../../core/room.ts";
import { identity, ownColor } from "../../state/identity.ts";
import { project } from "../../state/project.ts";
import { element } from "../../ui/element.ts";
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
  appendChatLine(localClientName || "me", isSent ? text : `${text} (not sent: no connection)`, clientColor);
}

function appendChatLine(name: string, text: string, color?: string | null): void {
  const who = element("b", {}, name);
  if (color) who.style.color = color;
  chatLines.append(element("div", {}, who, ` ${text}`));
  while (chatLines.childElementCount > MOST_LINES) chatLines.firstElementChild?.remove();
  chatLines.scrollTop = chatLines.scrollHeight;
}

chatInput.addEventListener("keydown", (event) => {
  if (event.key !== "Enter" || event.shiftKey || event.isComposing) return;
  event.preventDefault();
  sendChatMessage(chatInput.value.trim());
  chatInput.value = "";
});
onMessage("livecode_chat", ({ clientName, text, clientColor }) => {
  if (clientName && text) appendChatLine(clientName, text, clientColor);
});
