import { homedir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { startServer } from "./startServer.ts";

const root = fileURLToPath(new URL("../..", import.meta.url));
const server = await startServer({
  port: Number(process.env.VELMORA_PORT || 8001),
  publicDir: join(root, "dist/public"),
  projectsDir: process.env.VELMORA_PROJECTS_DIR || join(homedir(), "Velmora"),
  demosDir: join(root, "scores"),
});
console.log(`Velmora is open at http://localhost:${server.port}/`);
