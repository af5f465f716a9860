import { onMessage } from "../../core/room.ts";
import { identity } from "../../state/identity.ts";
import { onProject } from "../../state/projectLife.ts";
import { element } from "../../ui/element.ts";
import { clientDot } from "../clients/clientDot.ts";
import { editor, onOwnText, peerEditor, showOwnText, showPeerText } from "./editors.ts";
import { requestRemoteBuffers, settleBuffer, UNKNOWN_COLOR } from "./ownBuffer.ts";

/** What another performer has in the live console. */
interface PeerBuffer {
  readonly content: string;
  readonly color: string;
}

/** By the performers' names, in the order in which they came. */
const remoteBuffers = new Map<string, PeerBuffer>();

/** Whose text is shown; null for one's own. */
let shownPeer: string | null = null;

/** After a broken line or a new server, everybody is back by then. */
const RETURN_MS = 10_000;

/** Runs while others may have left, or written on, without this page having heard of it. */
let catchingUp: ReturnType<typeof setTimeout> | undefined;

/** One tab for the own text, and one for each other performer. */
export const tabBar = element("div", { class: "livecode-tabs", role: "tablist" });

/** Keeps another performer's text. Another window of this one has the same name, and is passed over. */
function keep(
  name: string,
  { content, clientColor }: { content: string; clientColor?: string | null | undefined },
): void {
  if (name && name !== identity.localClientName)
    remoteBuffers.set(name, { content, color: clientColor || UNKNOWN_COLOR });
}

function forget(name: string): void {
  remoteBuffers.delete(name);
  if (name === shownPeer) showOwnText();
}

function forgetWhoLeft(): void {
  catchingUp = undefined;
  const here = new Set(identity.clients.map(({ name }) => name));
  for (const name of remoteBuffers.keys()) if (!here.has(name)) forget(name);
  renderTabs();
}

/** While somebody writes on, what is marked here to be copied stays marked. */
function grow(content: string): void {
  const { selectionStart, selectionEnd, scrollTop } = peerEditor;
  peerEditor.value = content;
  peerEditor.setSelectionRange(selectionStart, selectionEnd);
  peerEditor.scrollTop = scrollTop;
}

function showPeer(name: string): void {
  if (shownPeer === null) settleBuffer();
  shownPeer = name;
  showPeerText(remoteBuffers.get(name)?.content ?? "");
  renderTabs();
}

function renderTabs(): void {
  const own = tab("My Buffer", shownPeer === null, () => {
    showOwnText();
    editor.focus();
  });
  const others = [...remoteBuffers].map(([name, { color }]) => {
    const made = tab(name, name === shownPeer, () => showPeer(name));
    made.prepend(clientDot(color));
    return made;
  });
  tabBar.replaceChildren(own, ...others);
}

function tab(label: string, isActive: boolean, show: () => void): HTMLButtonElement {
  const made = element(
    "button",
    {
      type: "button",
      class: `livecode-tab${isActive ? " active" : ""}`,
      role: "tab",
      "aria-selected": `${isActive}`,
    },
    label,
  );
  made.addEventListener("click", show);
  return made;
}

renderTabs();
onOwnText(() => {
  shownPeer = null;
  renderTabs();
});
onMessage("welcome", () => {
  clearTimeout(catchingUp);
  if (remoteBuffers.size > 0) catchingUp = setTimeout(forgetWhoLeft, RETURN_MS);
});
onMessage("livecode_buffer_update", (message) => {
  keep(message.clientName, message);
  if (message.clientName === shownPeer) grow(message.content);
  renderTabs();
});
onMessage("livecode_buffer_list", ({ buffers }) => {
  for (const [name, buffer] of Object.entries(buffers)) {
    keep(name, buffer);
    if (catchingUp && name === shownPeer) grow(buffer.content);
  }
  renderTabs();
});
onMessage("livecode_buffer_clear", ({ clientName }) => {
  forget(clientName);
  renderTabs();
});
onProject("opening", () => {
  showOwnText();
  remoteBuffers.clear();
  renderTabs();
  requestRemoteBuffers();
});
