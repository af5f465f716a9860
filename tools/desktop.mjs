// `npm run desktop`: installs what is missing, builds, and opens the server's window.
import { ensureChromium } from "./chromium.mjs";
import { ensureInstalled } from "./install.mjs";

ensureChromium();
ensureInstalled();
const { ensureBuilt } = await import("./build.mjs");
await ensureBuilt();
await import("../dist/shell/main.js");
