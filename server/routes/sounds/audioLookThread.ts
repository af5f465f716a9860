/** A thread that goes through one sound file, and answers its highest samples, then its lowest. */
import { openAsBlob } from "node:fs";
import { parentPort, workerData } from "node:worker_threads";
import { traceWave } from "../../../common/audio/traceWave.ts";

const extremes = await traceWave(await openAsBlob(workerData));
const both = extremes ? [...extremes.highest, ...extremes.lowest] : [];
parentPort?.postMessage(new Uint8Array(Float32Array.from(both).buffer));
