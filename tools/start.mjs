// `npm start`: installs what is missing, builds, and runs the server with the arguments given.
import { ensureInstalled } from "./install.mjs";

ensureInstalled();
const { build } = await import("./build.mjs");
await build();
await import("../dist/server/main.js");
