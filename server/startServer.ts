import { existsSync } from "node:fs";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import Fastify, { type FastifyRequest } from "fastify";
import { listProjectsIn } from "./routes/listProjects.ts";
import { serveStaticFiles } from "./routes/staticFiles.ts";

export interface ServerOptions {
  /** 0 takes any free port. */
  readonly port: number;
  /** The built web root. */
  readonly publicDir: string;
  readonly projectsDir: string;
  /** The projects that come with the program. */
  readonly demosDir: string;
}

export interface RunningServer {
  readonly port: number;
  close(): Promise<void>;
}

/** Starts one server; several can live in one process. */
export async function startServer(options: ServerOptions): Promise<RunningServer> {
  const http = Fastify({
    forceCloseConnections: true,
    // A project called "50%" is asked for as it is written.
    rewriteUrl: (request) => (request.url ?? "/").replace(/%(?![\da-f]{2})/gi, "%25"),
  });
  http.get("/config", (request) => ({ websocketPort: addressedPort(request) }));
  serveStaticFiles(http, {
    publicDir: options.publicDir,
    findInScores: ([project = "", ...names]) =>
      [options.projectsDir, options.demosDir]
        .filter((folder) => existsSync(join(folder, project)))
        .map((folder) => join(folder, project, ...names))[0],
    listProjects: async () => [
      ...new Set([
        ...(await listProjectsIn(options.projectsDir)),
        ...(await listProjectsIn(options.demosDir)),
      ]),
    ],
  });
  await http.listen({ port: options.port, host: "0.0.0.0" });
  const { port } = http.server.address() as AddressInfo;
  return { port, close: () => http.close() };
}

/** The port that the client used, which a proxy in front may have moved. */
function addressedPort(request: FastifyRequest): number | undefined {
  const { host, referer, "x-forwarded-proto": forwarded } = request.headers;
  if (host === undefined) return request.socket.localPort;
  const named = /:(\d+)$/.exec(host)?.[1];
  if (named) return Number(named);
  return forwarded === "https" || referer?.startsWith("https:") ? 443 : 80;
}
