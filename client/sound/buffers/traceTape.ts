import { type Extremes, traceWave } from "../../../common/audio/traceWave.ts";
import { project } from "../../state/project.ts";
import { transport } from "../../state/transport.ts";
import { sharedAudioCtx } from "../graph/audioContext.ts";
import { askAbout } from "./askAbout.ts";
import { emptyOutline, trace } from "./outline.ts";
import { PIECE, type PieceSource } from "./pieces.ts";
import type { SoundFile } from "./soundFiles.ts";

/** Between two pieces that are read for a picture alone, for all that is more urgent: above all while the score plays. */
const PAUSE_MS = 50;
const PLAYING_MS = 1000;

/** How a long sound looks. The server says it of a WAV, so that no page fetches one; an MP3 is decoded bit by bit. */
export async function traceTape(
  filename: string,
  { file, address }: SoundFile,
  source: PieceSource,
): Promise<Extremes> {
  const extremes = address === null ? await traceWave(file) : await lookOnServer(filename);
  return extremes ?? tracePieces(source);
}

async function lookOnServer(filename: string): Promise<Extremes | null> {
  const both = new Float32Array(await askAbout(filename, "look"));
  if (both.length === 0) return null;
  return { highest: both.subarray(0, both.length / 2), lowest: both.subarray(both.length / 2) };
}

async function tracePieces(source: PieceSource): Promise<Extremes> {
  const { sampleRate } = sharedAudioCtx;
  const total = Math.floor(source.seconds * sampleRate);
  const outline = emptyOutline({ length: total, duration: source.seconds });
  const { currentProject } = project;
  for (let index = 0; index * PIECE < source.seconds; index++) {
    if (project.currentProject !== currentProject) throw new Error("[audio] Its project has been left");
    const { buffer, at, from, to } = await source.decode(index);
    const [begin, place] = [Math.round((from - at) * sampleRate), from * sampleRate];
    const length = Math.min(Math.round((to - from) * sampleRate), buffer.length - begin, total - place);
    trace(outline, total, { buffer, from: begin, length, place });
    await new Promise((resolve) => setTimeout(resolve, transport.isPlaying ? PLAYING_MS : PAUSE_MS));
  }
  return outline;
}
