import type { MessageFields } from "../../../common/messages.ts";
import { publish } from "../../core/pageGlobals.ts";
import { nameForAll } from "../../score/sharedElement.ts";
import { transport } from "../../state/transport.ts";
import { tellRoom } from "../room/tellRoom.ts";
import { changeViewByHand } from "./eventIdentity.ts";

/** Tells the room that pages open or are left, alike from all who do so by themselves. `element` bears the cue. */
export function broadcastViewNav(nav: MessageFields<"view_nav">, element: Element | null = null): void {
  // One page on, the room is still among those that it shows.
  if (nav.kind !== "skip") changeViewByHand();
  const { playheadX } = transport;
  tellRoom("view_nav", { ...nav, elementId: element && nameForAll(element), playheadX });
}

publish({ broadcastViewNav });
