import { type MessageType, type Reading, readMessage, refuse } from "../../../common/messages.ts";
import { isReadInOneGo } from "../../inOneGo.ts";
import { IN_ONE_GO, SAID } from "../../limits.ts";
import type { Frame } from "../people/company.ts";

/** How long, in bytes, messages may be that need more than the others. */
const LONG: Partial<Record<MessageType, number>> = {
  annotation_add: IN_ONE_GO.bytes,
  annotation_update: IN_ONE_GO.bytes,
  audio_object_add: IN_ONE_GO.bytes,
  audio_object_update: IN_ONE_GO.bytes,
  notation_cues_store: IN_ONE_GO.bytes,
  anim_pos_sync: SAID.ofWholeScore,
  standing_cues: SAID.ofWholeScore,
  xy_preset_sync: SAID.ofWholeScore,
  o2p_preset_sync: SAID.ofWholeScore,
};

/** Reads what a page says, unless that is longer than pages have to say. */
export function readFrame(frame: Frame): Reading {
  const tooLong = () => refuse("too long", `${frame.length} bytes are too many`);
  if (!isReadInOneGo(typeof frame === "string" ? Buffer.from(frame) : frame)) return tooLong();
  const reading = readMessage(String(frame));
  return reading.message && frame.length > (LONG[reading.message.type] ?? SAID.message) ? tooLong() : reading;
}
