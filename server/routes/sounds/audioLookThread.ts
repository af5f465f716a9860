/**
 * A thread that goes through one sound file. It answers how that looks, its highest samples before its lowest; or where each
 * frame of an MP3 begins.
 */
import { openAsBlob } from "node:fs";
import { parentPort, workerData } from "node:worker_threads";
import { findMp3Frames } from "../../../common/audio/mp3Frames.ts";
import { traceWave } from "../../../common/audio/traceWave.ts";

const { path, what } = workerData;
const file = await openAsBlob(path);
parentPort?.postMessage(new Uint8Array((what === "look" ? await look() : await frames()).buffer));

async function look(): Promise<Float32Array> {
  const extremes = await traceWave(file);
  return Float32Array.from(extremes ? [...extremes.highest, ...extremes.lowest] : []);
}

async function frames(): Promise<Uint32Array> {
  return Uint32Array.from((await findMp3Frames(file)) ?? []);
}
