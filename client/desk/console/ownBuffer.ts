import { onMessage, send } from "../../core/room.ts";
import { storage } from "../../core/storage.ts";
import { identity, ownColor } from "../../state/identity.ts";
import { project } from "../../state/project.ts";
import { onProject } from "../../state/projectLife.ts";
import { isDedicatedView } from "../../state/view.ts";
import { editor, onTyped } from "./editors.ts";
import { remoteTarget, targetInput } from "./target.ts";

/** The performer's own text: kept for each project in this browser, and shown to the others in the room. */
const BUFFER_STORAGE_PREFIX = "velmora.livecodeBuffer";

/** After the last key. */
const SAVE_DEBOUNCE_MS = 400;
const SEND_DEBOUNCE_MS = 600;

/** The server keeps no longer ones. */
const LONGEST = 10_240;

export const UNKNOWN_COLOR = "#999";

/** What is written in windows without a score belongs to no project. */
const NO_PROJECT = "unknown";

const consoleProject = (): string => project.currentProject || NO_PROJECT;

/** The project that the text in the editor belongs to. */
let owner = consoleProject();
let saveTimer: ReturnType<typeof setTimeout> | undefined;
let sendTimer: ReturnType<typeof setTimeout> | undefined;
/** The room knows the text under this name. */
let sharedAs: string | null = null;

export function saveBufferToStorage(): void {
  clearTimeout(saveTimer);
  const record = {
    content: editor.value,
    cursorPos: editor.selectionStart,
    targetId: remoteTarget(),
    updatedAt: Date.now(),
  };
  storage.set(`${BUFFER_STORAGE_PREFIX}.${owner}`, JSON.stringify(record));
}

export function loadBufferFromStorage(): void {
  owner = consoleProject();
  const { content = "", cursorPos = 0, targetId = "" } = readRecord();
  editor.value = String(content);
  editor.setSelectionRange(Number(cursorPos), Number(cursorPos));
  targetInput.value = String(targetId);
}

/** Lets the others see it now. */
export function sendBufferUpdate(): void {
  clearTimeout(sendTimer);
  sendTimer = undefined;
  const content = editor.value;
  if (content.length > LONGEST) return;
  const clientName = identity.localClientName || "unknown";
  const isSent = send("livecode_buffer_update", {
    project: consoleProject(),
    content,
    clientName,
    clientColor: ownColor(UNKNOWN_COLOR),
  });
  if (isSent) sharedAs = clientName;
  else console.log("[LiveBuf] send: socket not open");
}

/** Before another's text is looked at: what was typed last is neither lost nor late. */
export function settleBuffer(): void {
  saveBufferToStorage();
  if (sendTimer !== undefined) sendBufferUpdate();
}

/** Those who play from a score and those who write beside it see each other's texts from the start. */
export function requestRemoteBuffers(): void {
  const besides = isDedicatedView() && new URLSearchParams(location.search).get("project");
  for (const project of new Set([consoleProject(), besides || NO_PROJECT]))
    send("livecode_buffer_request", { project });
}

function readRecord(): {
  readonly content?: unknown;
  readonly cursorPos?: unknown;
  readonly targetId?: unknown;
} {
  try {
    return JSON.parse(storage.get(`${BUFFER_STORAGE_PREFIX}.${owner}`) ?? "{}") ?? {};
  } catch {
    return {};
  }
}

onTyped(() => {
  clearTimeout(saveTimer);
  clearTimeout(sendTimer);
  saveTimer = setTimeout(saveBufferToStorage, SAVE_DEBOUNCE_MS);
  sendTimer = setTimeout(sendBufferUpdate, SEND_DEBOUNCE_MS);
});
addEventListener("pagehide", saveBufferToStorage);
// The room forgets the text of whoever leaves it, and of whoever takes another name.
onMessage("welcome", () => {
  sendBufferUpdate();
  requestRemoteBuffers();
});
onMessage("client_list", () => {
  if (sharedAs !== null && identity.localClientName && sharedAs !== identity.localClientName)
    sendBufferUpdate();
});
onProject("opening", () => {
  if (owner === consoleProject()) return;
  saveBufferToStorage();
  loadBufferFromStorage();
  sendBufferUpdate();
});
