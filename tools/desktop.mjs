// `npm run desktop`: installs what is missing, builds, and opens the server's window.
import { existsSync } from "node:fs";
import { ensureChromium } from "./chromium.mjs";
import { ensureInstalled } from "./install.mjs";

const shell = new URL("../dist/shell/main.js", import.meta.url);

ensureChromium();
// A server that runs keeps what it stands on: then only its window opens.
if (!existsSync(shell) || !(await isServerRunning())) {
  ensureInstalled();
  const { build } = await import("./build.mjs");
  await build();
}
await import(shell.href);

async function isServerRunning() {
  try {
    const address = `http://localhost:${process.env.VELMORA_PORT || 8001}/`;
    await fetch(address, { method: "HEAD", signal: AbortSignal.timeout(3000) });
    return true;
  } catch {
    return false;
  }
}
