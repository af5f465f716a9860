import type { Message } from "../../../common/messages.ts";
import type { AfterAction, CueNav, PagePattern } from "../../parser/ast.ts";
import { newPageSchedule } from "../../transport/pages/pages.ts";
import type { PagePlan } from "../../transport/pages/pageTurner.ts";

/** The trees of cues that come from other devices, or null for what is none. */

type Plan = Pick<Message<"view_nav">, "pattern" | "onCompletion" | "sched" | "began" | "stood" | "event">;

export function readPlan({ pattern, onCompletion, sched, began, stood, event }: Plan): PagePlan | null {
  if (!isPagePattern(pattern)) return null;
  return {
    pattern,
    onCompletion: isAfterAction(onCompletion) ? onCompletion : null,
    sched: sched ?? newPageSchedule(),
    began: began ?? undefined,
    stood: stood ?? false,
    event,
  };
}

export function readNav({ action, target, params }: Message<"view_nav">): CueNav | null {
  if (!action) return null;
  const words = Object.entries(isRecord(params) ? params : {}).map(([key, value]) => [key, String(value)]);
  return {
    type: "cueNav",
    action,
    target: target ?? null,
    uid: target ? `${action}@${target}` : action,
    params: Object.fromEntries(words),
  };
}

function isPagePattern(value: unknown): value is PagePattern {
  if (!isRecord(value)) return false;
  if (value["type"] !== "Literal") return Array.isArray(value["list"]) && value["list"].every(isPagePattern);
  const page = value["value"];
  return !isRecord(page) || (typeof page["page"] === "string" && typeof page["dur"] === "number");
}

function isAfterAction(value: unknown): value is AfterAction {
  return isRecord(value) && typeof value["arg"] === "string";
}

function isRecord(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === "object" && value !== null;
}
