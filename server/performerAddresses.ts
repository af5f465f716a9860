import { networkInterfaces } from "node:os";

/** The addresses at which other devices on the network reach this machine's server. */
export function performerAddresses(port: number): string[] {
  return Object.values(networkInterfaces())
    .flatMap((addresses) => addresses ?? [])
    .filter(({ family, internal }) => family === "IPv4" && !internal)
    .map(({ address }) => `http://${address}:${port}/`);
}
