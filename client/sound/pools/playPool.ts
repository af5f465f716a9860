/*
 * Turns a pool cue into one sounding file: it finds the folder, picks a file, settles its values,
 * makes room among the uid's voices, tells OSC if asked, and plays. Values synced from another
 * client take the place of drawing. The answer holds what was played, so that others can repeat
 * it.
 */
import { within01 } from "../../../common/within01.ts";
import { sendOSC } from "../../control/oscOutput.ts";
import { cueUid } from "../../engine/cueUid.ts";
import type { CueAudioPool } from "../../parser/ast.ts";
import { isSwitchedOn } from "../../parser/cueParameter.ts";
import { isInAudioFolder } from "../buffers/soundFiles.ts";
import { fmtNum } from "../labels/valueTexts.ts";
import { takeStartToken } from "../startToken.ts";
import { makeRoom } from "../voices/playAudio.ts";
import { numberIn } from "../voices/steps.ts";
import { ensureAudioPool, knownPool } from "./audioPools.ts";
import { drawHit, type HitValues } from "./drawHit.ts";
import { playHit } from "./playHit.ts";
import { poolFile, poolPath } from "./poolFolder.ts";
import { selectFromPool } from "./selectFromPool.ts";
import { showPool } from "./showPool.ts";

/** What another client has drawn. Its values count only when all three are there. */
export interface SyncedHit {
  /**
   * Counts on its own, also when the values are incomplete and are drawn here.
   */
  readonly syncedFile?: string | undefined;
  readonly syncedAmp?: number | undefined;
  readonly syncedPan?: number | undefined;
  readonly syncedSpeed?: number | undefined;
}

/** What a hit has played, for others to play the same. */
export type PoolHit = { readonly selectedFile: null } | ({ readonly selectedFile: string } & HitValues);

const NO_HIT: PoolHit = { selectedFile: null };

/** The cap of `overlap:true`, which older scores write in place of `poly:`. */
const OVERLAP_VOICES = 99;

/** Plays one file of a folder, in this very call when all is loaded. Its hits sound over each other. */
export async function handleAudioPoolCue(
  cue: CueAudioPool,
  element: Element | null = null,
  synced: SyncedHit = {},
): Promise<PoolHit> {
  try {
    // Awaited here so that a failure while loading or playing is caught below, and callers get
    // NO_HIT instead of a rejection.
    return await hit(cue, element, synced);
  } catch (error) {
    console.error("[audioPool] error:", error);
    return NO_HIT;
  }
}

async function hit(cue: CueAudioPool, element: Element | null, synced: SyncedHit): Promise<PoolHit> {
  const { params } = cue;
  const path = poolPath(cue);
  const uid = cueUid(cue, element);
  if (!path) {
    console.warn("[audioPool] Missing path:", params);
    return NO_HIT;
  }
  const isSingle = isSwitchedOn(cue, "singleFile");
  // With singleFile the path names the file itself: "drops/a.wav" gives "a.wav", and no folder is
  // listed.
  let selectedFile = synced.syncedFile ?? (isSingle ? path.split("/").at(-1)! : null);
  if (!isSingle) {
    // Taken before the wait for the folder and asked after it, so a hit no longer wanted by then
    // stays silent.
    const isWanted = takeStartToken(element, uid);
    // A known pool is used without awaiting; even a resolved promise would put off the sound
    // beyond this call.
    const pool = knownPool(uid, path) ?? (await ensureAudioPool(uid, { path, mode: String(cue.mode) }));
    if (!isWanted()) return NO_HIT;
    if (pool.files.length === 0) {
      console.warn("[audioPool] No matching files:", params);
      return NO_HIT;
    }
    // A synced file stands, and selectFromPool is not called for it.
    selectedFile ??= selectFromPool(pool);
  }
  if (!selectedFile) {
    console.warn("[audioPool] Pool selection returned null:", params);
    return NO_HIT;
  }
  const src = isSingle ? path : poolFile(cue, selectedFile);
  // The name may come from another performer's page, and goes on to outside software.
  if (!isInAudioFolder(src)) throw new Error(`Not in the folder of sounds: ${src}`);

  // With synced values nothing is drawn, so this page's patterns and turning do not move on.
  const values = syncedValues(synced) ?? drawHit(cue, uid);
  const { pan, speed } = values;
  // Synced loudness has not passed through drawHit, so it is held within 0 to 1 here.
  const amp = within01(values.amp);
  const fadeIn = params["fade"] ?? params["fadein"] ?? params["fadeIn"] ?? 0;
  // The cap is applied here, before the new voice begins, because playHit hands on a poly of 0
  // instead of the cue's.
  makeRoom(uid, mostVoices(cue));
  const address = params["oscaddr"] ?? params["oscAddr"];
  // An address alone is enough to send, even without osc.
  if (params["osc"] || address) {
    const addr = address ? String(address) : null;
    sendOSC({ type: "osc_audio_pool", uid, filename: src, amp, fadeIn, fadeOut: 0, pan, speed, addr });
  }
  const hit = { uid, file: selectedFile, src, amp, pan, speed, loop: params.loop, fadeIn, fadeOut: 0 };
  // Without a waveform, playHit has already shown these values in its own box.
  if ((await playHit(cue, element, hit)) && element)
    showPool(cue, element, selectedFile, `amp:${fmtNum(amp)} | speed:${fmtNum(speed)} | pan:${fmtNum(pan)}`);
  return { selectedFile, ...values };
}

function syncedValues({ syncedAmp: amp, syncedPan: pan, syncedSpeed: speed }: SyncedHit): HitValues | null {
  // Compared with undefined, because 0 is a proper loudness or pan.
  return amp === undefined || pan === undefined || speed === undefined ? null : { amp, pan, speed };
}

function mostVoices(cue: CueAudioPool): number {
  const { poly } = cue.params;
  // A written poly wins over overlap: poly:4 with overlap:true gives 4. Zero, a negative number or
  // no number at all means no limit.
  const most = poly === undefined && isSwitchedOn(cue, "overlap") ? OVERLAP_VOICES : numberIn(poly);
  return most !== undefined && most > 0 ? most : Number.POSITIVE_INFINITY;
}
