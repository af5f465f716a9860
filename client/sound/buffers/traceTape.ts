import { type Extremes, traceWave } from "../../../common/audio/traceWave.ts";
import { project } from "../../state/project.ts";
import type { SoundFile } from "./soundFiles.ts";

/** How a long sound looks. The server says it of its own files, so that no page fetches one for its picture. */
export async function traceTape(filename: string, { file, address }: SoundFile): Promise<Extremes | null> {
  if (address === null) return traceWave(file);
  const path = [project.currentProject ?? "", ...filename.split("/")].map(encodeURIComponent).join("/");
  const response = await fetch(`/api/audio-look/${path}`);
  if (!response.ok) throw new Error(`[audio] ${filename} has no look: ${response.status}`);
  const both = new Float32Array(await response.arrayBuffer());
  if (both.length === 0) return null;
  return { highest: both.subarray(0, both.length / 2), lowest: both.subarray(both.length / 2) };
}
