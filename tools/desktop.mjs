// `npm run desktop`: installs what is missing, builds, and opens the server's window.
import { existsSync } from "node:fs";
import { ensureChromium } from "./chromium.mjs";
import { ensureInstalled } from "./install.mjs";

const address = `http://localhost:${process.env.VELMORA_PORT || 8001}/`;
const isBuilt = existsSync(new URL("../dist/shell/main.js", import.meta.url));

ensureInstalled();
ensureChromium();
// A server that runs already serves what was built: it keeps that under its feet.
if (!isBuilt || !(await answers(address))) {
  const { build } = await import("./build.mjs");
  await build();
}
await import("../dist/shell/main.js");

async function answers(url) {
  try {
    await fetch(url, { method: "HEAD" });
    return true;
  } catch {
    return false;
  }
}
