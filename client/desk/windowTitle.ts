import { onPreference } from "../state/preferences.ts";
import { project } from "../state/project.ts";

/** Names the piece where browsers list their windows, and where a screen reader begins. */
export function nameWindow(): void {
  onPreference("projectTitle", (title) => {
    document.title = `${title || project.currentProject} – Velmora`;
  });
}
