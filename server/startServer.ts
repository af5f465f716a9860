import type { AddressInfo } from "node:net";
import { networkInterfaces } from "node:os";
import type { FastifyRequest } from "fastify";
import { makeProjectPaths } from "./projects/projectPaths.ts";
import { listProjectsIn } from "./routes/listProjects.ts";
import { makeHttp } from "./routes/makeHttp.ts";
import { serveClient, serveProjectFiles } from "./routes/staticFiles.ts";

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
  const folders = { userDir: options.projectsDir, demosDir: options.demosDir };
  const paths = makeProjectPaths(folders);
  const http = makeHttp();
  http.get("/config", (request) => ({ websocketPort: addressedPort(request) }));
  serveProjectFiles(http, paths, async () => [
    ...new Set([...(await listProjectsIn(folders.userDir)), ...(await listProjectsIn(folders.demosDir))]),
  ]);
  serveClient(http, options.publicDir);
  await http.listen({ port: options.port, host: allInterfaces() });
  const { port } = http.server.address() as AddressInfo;
  return { port, close: () => http.close() };
}

/** All interfaces, of both address families where the machine has them. */
function allInterfaces(): string {
  const addresses = Object.values(networkInterfaces()).flatMap((list) => list ?? []);
  return addresses.some(({ family }) => family === "IPv6") ? "::" : "0.0.0.0";
}

/** The port that the client used, which a proxy in front may have moved. */
function addressedPort(request: FastifyRequest): number | undefined {
  const { host, referer, "x-forwarded-proto": forwarded } = request.headers;
  if (host === undefined) return request.socket.localPort;
  const named = /:(\d+)$/.exec(host)?.[1];
  if (named) return Number(named);
  return forwarded === "https" || referer?.startsWith("https:") ? 443 : 80;
}
