// `npm run desktop`: installs what is missing, builds, and opens the server's window.
import { ensureChromium } from "./chromium.mjs";
import { ensureNode } from "./node.mjs";
import { prepare } from "./prepare.mjs";

ensureNode();
ensureChromium();
const problem = await prepare();
await import("../dist/shell/main.js");
if (problem) console.warn(problem);
