import { reasonOf } from "../../core/askServer.ts";
import { project } from "../../state/project.ts";
import { askFirst } from "../../ui/askFirst.ts";
import type { Say } from "../../ui/dialogCard.ts";
import { showNotice } from "../../ui/noticeBar.ts";
import { openLibrary } from "./openLibrary.ts";

/** The project's sounds, for a field that takes the path of one or of a folder of them. */
export async function openAudioBrowser(fill: (path: string) => void, say: Say): Promise<void> {
  say("Loading audio files…");
  try {
    await openLibrary((path) => {
      fill(path);
      say(`Selected: ${path}`);
    });
    say("");
  } catch (error) {
    console.warn("[audio] The library cannot be shown:", error);
    say("Failed to load audio files", "bad");
  }
}

/** The project's sounds, to keep them in order. */
export async function openAudioFileManager(): Promise<void> {
  if (!project.currentProject) return showNotice("Open a project first: its sounds are kept with it.");
  try {
    await openLibrary(null);
  } catch (error) {
    console.warn("[audio] The library cannot be shown:", error);
    askFirst(`Failed to load audio files: ${reasonOf(error)}`, { OK() {} });
  }
}
