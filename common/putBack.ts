import type { MessageFields } from "./messages.ts";

/**
 * Whether a jump only puts the room back into its place: a page offers the one where it has opened, or tells a server that
 * was started anew. Nobody has gone there.
 */
export function isPutBack({ source, played }: Pick<MessageFields<"jump">, "source" | "played">): boolean {
  return source === "restore" || played !== undefined;
}
