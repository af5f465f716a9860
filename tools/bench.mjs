// `npm run bench`: every measure is one line with its limit.
import { ensureInstalled } from "./install.mjs";

ensureInstalled();
const { build } = await import("./build.mjs");
await build();
await import("../bench/run.mjs");
