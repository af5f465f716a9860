// Installs what is missing, builds, and becomes the server; `start.mjs` runs it.
import { prepare } from "./prepare.mjs";

const problem = await prepare();
await import("../dist/server/main.js");
// By now the host reads it at "/host", too.
if (problem) console.warn(problem);
