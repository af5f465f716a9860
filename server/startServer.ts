import type { AddressInfo } from "node:net";
import fastifyStatic from "@fastify/static";
import Fastify from "fastify";

export interface ServerOptions {
  /** 0 takes any free port. */
  readonly port: number;
  /** The built web root. */
  readonly publicDir: string;
}

export interface RunningServer {
  readonly port: number;
  close(): Promise<void>;
}

/** Starts one server; several can live in one process. */
export async function startServer(options: ServerOptions): Promise<RunningServer> {
  const http = Fastify();
  await http.register(fastifyStatic, { root: options.publicDir });
  await http.listen({ port: options.port, host: "0.0.0.0" });
  const { port } = http.server.address() as AddressInfo;
  return { port, close: () => http.close() };
}
