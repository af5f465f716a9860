// `npm run desktop`: installs what is missing, builds, and opens the server's window.
import { ensureChromium } from "./chromium.mjs";
import { ensureNode } from "./node.mjs";
import { prepare } from "./prepare.mjs";

ensureNode();
ensureChromium();
await prepare();
await import("../dist/shell/main.js");
