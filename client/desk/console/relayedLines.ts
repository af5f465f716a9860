import type { Message } from "../../../common/messages.ts";
import { onMessage } from "../../core/room.ts";
import { isDedicatedView } from "../../state/view.ts";
import { findTarget } from "./findTarget.ts";
import { fireTyped } from "./fireTyped.ts";

/** A live coder's window has no score: what is written there runs on the pages that have one. */
function handleLivecodeExec({ cueExpr, targetId }: Message<"livecode_exec">): void {
  if (!cueExpr || isDedicatedView()) return;
  const element = targetId ? findTarget(targetId) : null;
  if (targetId && !element) {
    console.warn(`[livecode_exec] Target not found: ${targetId}`);
    return;
  }
  console.log(`[livecode_exec] ${cueExpr}${targetId ? ` -> ${targetId}` : ""}`);
  fireTyped(cueExpr, element, "everywhere");
}

onMessage("livecode_exec", handleLivecodeExec);
