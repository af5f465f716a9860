/** Goes through long sound files beside the server, which would hold up the room's clock. */
import { openAsBlob } from "node:fs";
import { findMp3Frames } from "../../../common/audio/mp3Frames.ts";
import { traceWave } from "../../../common/audio/traceWave.ts";
import { doWork } from "../../workBeside.ts";
import type { SoundQuestion } from "./audioLook.ts";

doWork(async ({ path, what }: SoundQuestion) => {
  const answer = await (what === "look" ? look(path) : frames(path)).catch(() => new Uint8Array());
  return new Uint8Array(answer.buffer);
});

/** How a sound looks: the highest samples before the lowest. */
async function look(path: string): Promise<Float32Array> {
  const extremes = await traceWave(await openAsBlob(path));
  return Float32Array.from(extremes ? [...extremes.highest, ...extremes.lowest] : []);
}

async function frames(path: string): Promise<Uint32Array> {
  return Uint32Array.from((await findMp3Frames(await openAsBlob(path))) ?? []);
}
