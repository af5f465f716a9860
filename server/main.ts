import { fileURLToPath } from "node:url";
import { startServer } from "./startServer.ts";

const port = Number(process.env.VELMORA_PORT || 8001);
const server = await startServer({ port, publicDir: fileURLToPath(new URL("../public", import.meta.url)) });
console.log(`Velmora is open at http://localhost:${server.port}/`);
