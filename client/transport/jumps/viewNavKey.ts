import type { MessageFields } from "../../../common/messages.ts";

export type ViewNav = MessageFields<"view_nav">;

/**
 * What a change of view does, as a text: two devices that announce the same one say the same. Schedules do not
 * count, since each device draws its own.
 */
export function viewNavKey({ kind, pattern, onCompletion, action, target, params }: ViewNav): string {
  if (kind === "page") return JSON.stringify(["page", pattern ?? null, onCompletion ?? null]);
  if (kind !== "nav") return kind;
  const repeats = typeof params === "object" && params && "repeats" in params ? params.repeats : null;
  return JSON.stringify(["nav", action ?? null, target ?? null, repeats]);
}
