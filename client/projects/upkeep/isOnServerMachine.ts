import { askServer } from "../../core/askServer.ts";

/**
 * What changes files for everybody is offered on the server's own machine alone. A server that does not say who asks
 * decides when it is told to do it.
 */
export async function isOnServerMachine(): Promise<boolean> {
  try {
    const { canEdit } = await askServer<{ canEdit?: boolean }>("/api/server-config");
    return canEdit !== false;
  } catch {
    return true;
  }
}
