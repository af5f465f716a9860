import { askServer } from "./askServer.ts";

interface ServerPlace {
  /** Its own, which a proxy in front does not have. */
  readonly port: number;
  /** Told to whom it takes for the host. A proxy on its machine asks for everybody. */
  readonly console?: string;
}

/**
 * The address of the host's console, on the computer that runs the server; undefined on all others. It has an origin of
 * its own, so that no script of a score reaches it.
 */
export async function findHostConsole(): Promise<string | undefined> {
  const { port, console } = await askServer<ServerPlace>("/api/server-info");
  const isReachedDirectly = location.protocol === "http:" && Number(location.port || 80) === port;
  return isReachedDirectly ? console : undefined;
}

/**
 * What changes files for everybody is offered on the server's own machine alone. A server that does not answer decides
 * when it is told to do it.
 */
export function isOnServerMachine(): Promise<boolean> {
  return findHostConsole().then(
    (address) => address !== undefined,
    () => true,
  );
}
