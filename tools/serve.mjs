// Installs what is missing, builds, and becomes the server; `start.mjs` runs it.
import { prepare } from "./prepare.mjs";

await prepare();
await import("../dist/server/main.js");
