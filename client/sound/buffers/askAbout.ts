import { project } from "../../state/project.ts";

/** What the server finds in a long sound file, so that no page has to fetch it for that. Empty where it finds nothing. */
export async function askAbout(filename: string, what: "look" | "frames"): Promise<ArrayBuffer> {
  const path = [project.currentProject ?? "", ...filename.split("/")].map(encodeURIComponent).join("/");
  const response = await fetch(`/api/audio-${what}/${path}`);
  if (!response.ok) throw new Error(`[audio] The server cannot read ${filename}: ${response.status}`);
  return response.arrayBuffer();
}
