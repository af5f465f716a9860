import type { AnyMessage, Message, MessageType } from "../../common/messages.ts";
import { publishState } from "./pageGlobals.ts";
import { hearMessage, onMessage } from "./room.ts";
import { announce } from "./windowEvents.ts";

/**
 * What the room says, under event names of the window, for project scripts alone: the page's own code hears it by
 * `onMessage`. The event carries the whole message. What a script says under such a name, the page hears as if it had
 * come from the room: as the first of these messages, unless it names its `type`.
 */
const EVENTS: Readonly<Record<string, readonly [MessageType, ...MessageType[]]>> = {
  "velmora:arm-sync": ["arm_sync"],
  "velmora:visibility-sync": ["visibility_sync"],
  "velmora:anim-pos-sync": ["anim_pos_sync"],
  "velmora:osc-toggle-sync": ["osc_toggle_sync"],
  "velmora:toggle-state-sync": ["toggle_state_sync"],
  "velmora:pos-sync": ["pos_sync"],
  "velmora:xy-preset-sync": ["xy_preset_sync"],
  "velmora:o2p-preset-sync": ["o2p_preset_sync"],
  "velmora:livecode-buffer": ["livecode_buffer_update", "livecode_buffer_list", "livecode_buffer_clear"],
  "velmora:livecode-chat": ["livecode_chat"],
  "velmora-notation-cues-sync": ["notation_cues_response"],
};

/** Messages that scripts and the page have both heard. */
const passedOn = new WeakSet<object>();

function tellScripts(event: string, message: object): void {
  if (passedOn.has(message)) return;
  passedOn.add(message);
  announce(event, message);
}

function hearScripts(type: MessageType, { detail }: CustomEvent<object | null>): void {
  if (!detail || passedOn.has(detail)) return;
  // What a script sends is checked by nobody.
  const message = { type, ...detail } as AnyMessage;
  passedOn.add(message);
  hearMessage(message);
}

type Positions = Message<"pos_sync_snapshot">["posSyncMap"];

/** Where pads and faders stood as this page joined. */
let snapshot: Positions;

function placeAsInRoom({ posSyncMap }: Message<"pos_sync_snapshot">): void {
  if (!posSyncMap) return;
  snapshot = posSyncMap;
  const positions = Object.entries(posSyncMap);
  for (const [uid, position] of positions) tellScripts("velmora:pos-sync", { uid, ...position });
  console.log(`[socket] Received pos_sync_snapshot: ${positions.length} positions`);
}

for (const [event, types] of Object.entries(EVENTS)) {
  for (const type of types) onMessage(type, (message) => tellScripts(event, message));
  addEventListener(event, (said) => hearScripts(types[0], said as CustomEvent<object | null>));
}
onMessage("anim_state_snapshot", ({ animStateMap = {} }) =>
  announce("velmora:anim-state-snapshot", animStateMap),
);
onMessage("has_leader", () => announce("velmora:has-leader"));
onMessage("leader_step_down", () => announce("velmora:leader-step-down"));
onMessage("pos_sync_snapshot", placeAsInRoom);
publishState<{ _posSyncSnapshot: Positions }>({ _posSyncSnapshot: { get: () => snapshot } });
