/*
 * Lets the host set one extra folder of sounds. A path can be typed or picked in the folder
 * browser; both end in the same field, and save reads only that field.
 */
import { attempt, lookUp, order } from "./askRoute.ts";
import { makeFolderBrowser } from "./folderBrowser.ts";
import { messageLine } from "./message.ts";

const ROUTE = "/api/audio-search-path";

/**
 * Looked up as the module loads, so the page must already hold this element.
 */
const field = document.querySelector<HTMLInputElement>("#audio-dir")!;
const say = messageLine("audio-msg");

/** Opens one more folder of the machine, where all scores find sounds. */
export function offerAudioFolder(): void {
  const browser = makeFolderBrowser("audio-tree", (path) => {
    field.value = path;
  });
  document.getElementById("audio-msg")!.before(browser.tree);
  document
    .getElementById("audio-browse")!
    .addEventListener("click", () => browser.toggle(field.value.trim()));
  document.getElementById("audio-save")!.addEventListener("click", () => attempt(say, save));
  document.getElementById("audio-section")!.classList.remove("hidden");
  void lookUp<{ path: string }>(ROUTE, ({ path = "" }) => {
    field.value = path;
  });
}

async function save(): Promise<void> {
  const audioPath = field.value.trim();
  // An empty field takes the setting away, which is a request of its own and not an empty path.
  if (audioPath === "") {
    await order(ROUTE, undefined, "DELETE");
    say("✓ Scores find sounds in their own folders alone", "success");
    return;
  }
  const { path, files = [] } = await order<{ path: string; files: string[] }>(ROUTE, { audioPath });
  // The server's form of the path replaces the typed one. When order throws, the field keeps what
  // was typed and attempt shows the reason.
  field.value = path ?? audioPath;
  say(
    `✓ ${files.length} ${files.length === 1 ? "sound" : "sounds"} there, and those in its folders`,
    "success",
  );
}
