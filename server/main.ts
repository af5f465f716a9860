import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { readSettings } from "./settings/readSettings.ts";
import { readSettingsFile, settingsFilePath } from "./settings/settingsFile.ts";
import { startServer } from "./startServer.ts";

const root = fileURLToPath(new URL("../..", import.meta.url));
const settings = readSettings({
  args: process.argv.slice(2),
  env: process.env,
  stored: readSettingsFile(settingsFilePath()),
});
const server = await startServer({
  ...settings,
  publicDir: join(root, "dist/public"),
  demosDir: join(root, "scores"),
});
console.log(`Velmora is open at http://localhost:${server.port}/`);
