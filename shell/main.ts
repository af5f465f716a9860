/** The desktop window: `npm run desktop` starts here, after it has built. */
import { dirname, join } from "node:path";
import { readPort } from "../server/settings/readSettings.ts";
import { settingsFilePath } from "../server/settings/settingsFile.ts";
import { ensureChromium } from "../tools/chromium.mjs";
import { callRunningShell } from "./callRunningShell.ts";
import { chromiumPlatform } from "./chromium/chromiumPlatform.ts";
import { startShell } from "./desktopShell.ts";

const port = readPort("VELMORA_PORT", process.env.VELMORA_PORT) ?? 8001;
const folder = dirname(settingsFilePath());
const door =
  process.platform === "win32" ? `\\\\.\\pipe\\velmora-${port}` : join(folder, `window-${port}.sock`);

let activate = () => {};
if (await callRunningShell(door, () => activate())) process.exit(0);

// The terminal it was started from may close before it does.
for (const stream of [process.stdout, process.stderr]) stream.on("error", () => {});

const platform = chromiumPlatform(ensureChromium(), join(folder, `window-${port}`));
await startShell(
  {
    ...platform,
    onActivate(listener) {
      activate = listener;
    },
  },
  { port, loadServer: () => import("../server/main.ts") },
);
