import { askServer } from "./askServer.ts";

/**
 * What changes files for everybody is offered on the server's own machine alone, which is told where the host's console
 * is. A server that does not answer decides when it is told to do it.
 */
export function isOnServerMachine(): Promise<boolean> {
  return askServer<{ readonly console?: string }>("/api/server-info").then(
    ({ console }) => console !== undefined,
    () => true,
  );
}
