// `npm start`: installs what is missing, builds, and runs the server with the arguments given.
import { ensureInstalled } from "./install.mjs";

ensureInstalled();
const { ensureBuilt } = await import("./build.mjs");
await ensureBuilt();
await import("../dist/server/main.js");
