// Installs what is missing, builds, and becomes the server; `start.mjs` runs it.
import { prepare } from "./prepare.mjs";

// Whoever ends the start ends what it has begun. The server has an end of its own.
const ends = ["SIGINT", "SIGTERM", "SIGHUP", "disconnect"];
const end = () => process.exit(1);
for (const event of ends) process.on(event, end);
const problem = await prepare();
for (const event of ends) process.off(event, end);

await import("../dist/server/main.js");
// By now the host reads it at "/host", too.
if (problem) console.warn(problem);
