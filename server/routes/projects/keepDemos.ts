import type { FastifyInstance } from "fastify";
import { isObject } from "../../jsonObject.ts";
import type { ProjectPaths } from "../../projects/projectPaths.ts";

declare module "fastify" {
  interface FastifyContextConfig {
    /** Whether the route writes nothing into demos as they came. */
    leavesDemos?: true;
  }
}

/** What is sent for a demo is written into a copy in the user's own folder. */
export function keepDemos(http: FastifyInstance, paths: ProjectPaths): void {
  http.addHook("preHandler", async ({ method, params, body, routeOptions }) => {
    if (method !== "POST" || routeOptions.config.leavesDemos) return;
    const named = isObject(params) ? params["project"] : undefined;
    const project = named ?? (isObject(body) ? body["projectId"] : undefined);
    if (typeof project === "string") await paths.makeOwn(project);
  });
}
