/** A thread that goes through one sound file, and answers its highest samples, then its lowest. */
import { openAsBlob } from "node:fs";
import { parentPort, workerData } from "node:worker_threads";
import { traceWave } from "../../../common/audio/traceWave.ts";

const extremes = await traceWave(await openAsBlob(workerData));
const { highest, lowest } = extremes ?? { highest: new Float32Array(), lowest: new Float32Array() };
parentPort?.postMessage(new Uint8Array(await new Blob([highest, lowest]).arrayBuffer()));
