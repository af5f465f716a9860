/*
 * Ties cues that play from a folder to the shared code for pools, and builds the text that
 * describes them.
 */
import { defineCue } from "../../engine/defineCue.ts";
import type { CueAudioPool } from "../../parser/ast.ts";
import { handleAudioPoolCue } from "../../sound/pools/playPool.ts";
import { poolPath } from "../../sound/pools/poolFolder.ts";
import { primePool } from "../../sound/pools/primePool.ts";

/** `audioPool(path:drops, poly:4, pan:rand(-1,1))` plays another file of a folder at each hit. */
defineCue("cueAudioPool", {
  prime: ({ cue, element }) => primePool(cue, element, { details: detailsOf(cue), most: 5 }),
  fire: (cue, { element }) => handleAudioPoolCue(cue, element),
});

function detailsOf(cue: CueAudioPool): string {
  const { mode, poly } = cue.params;
  const parts = [`path:${poolPath(cue)}`];
  // Only what differs from shuffle and from one voice is told: sequential with poly 2 gives
  // "path:drops | mode:sequential | poly:2".
  if (mode && mode !== "shuffle") parts.push(`mode:${String(mode)}`);
  if (poly && poly !== 1) parts.push(`poly:${String(poly)}`);
  return parts.join(" | ");
}
