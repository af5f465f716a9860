import type { AnyMessage, Message, MessageType } from "../../common/messages.ts";
import { publishState } from "./pageGlobals.ts";
import { onMessage } from "./room.ts";
import { announce } from "./windowEvents.ts";

/**
 * What the room says, under an event name of the window, for project scripts alone: the page's own code hears it by
 * `onMessage`. The event carries the whole message.
 */
const EVENTS: Partial<Record<MessageType, string>> = {
  arm_sync: "velmora:arm-sync",
  visibility_sync: "velmora:visibility-sync",
  anim_pos_sync: "velmora:anim-pos-sync",
  osc_toggle_sync: "velmora:osc-toggle-sync",
  toggle_state_sync: "velmora:toggle-state-sync",
  pos_sync: "velmora:pos-sync",
  xy_preset_sync: "velmora:xy-preset-sync",
  o2p_preset_sync: "velmora:o2p-preset-sync",
  livecode_buffer_update: "velmora:livecode-buffer",
  livecode_buffer_list: "velmora:livecode-buffer",
  livecode_buffer_clear: "velmora:livecode-buffer",
  livecode_chat: "velmora:livecode-chat",
};

type Positions = Message<"pos_sync_snapshot">["posSyncMap"];

/** Where pads and faders stood as this page joined. */
let snapshot: Positions;

function placeAsInRoom({ posSyncMap }: Message<"pos_sync_snapshot">): void {
  if (!posSyncMap) return;
  snapshot = posSyncMap;
  const positions = Object.entries(posSyncMap);
  for (const [uid, position] of positions) announce("velmora:pos-sync", { uid, ...position });
  console.log(`[socket] Received pos_sync_snapshot: ${positions.length} positions`);
}

for (const [type, event] of Object.entries(EVENTS) as [AnyMessage["type"], string][]) {
  onMessage(type, (message) => announce(event, message));
}
onMessage("anim_state_snapshot", ({ animStateMap = {} }) =>
  announce("velmora:anim-state-snapshot", animStateMap),
);
onMessage("has_leader", () => announce("velmora:has-leader"));
onMessage("leader_step_down", () => announce("velmora:leader-step-down"));
onMessage("pos_sync_snapshot", placeAsInRoom);
publishState<{ _posSyncSnapshot: Positions }>({ _posSyncSnapshot: { get: () => snapshot } });
