import { publish } from "../../core/pageGlobals.ts";
import { runAfter } from "../../core/runAfter.ts";
import { cueUid } from "../../engine/cueUid.ts";
import { onSoundsStopped, registerSounds } from "../../engine/sounds.ts";
import type { CueAudioImpulse } from "../../parser/ast.ts";
import { ensureAudioPool, knownPool } from "../pools/audioPools.ts";
import { poolPath } from "../pools/poolFolder.ts";
import { takeStartToken } from "../startToken.ts";
import { numberIn } from "../voices/steps.ts";
import { ImpulseProcess } from "./impulseProcess.ts";

/** The processes that run, under the uids of their cues. */
export const audioImpulses = new Map<string, ImpulseProcess>();

/**
 * Starts a process, with its first hit in this very call when all is loaded; one that runs takes the new values. Others
 * may have begun it `missed` seconds ago.
 */
export async function handleAudioImpulseCue(
  cue: CueAudioImpulse,
  element: Element | null = null,
  missed = 0,
): Promise<void> {
  try {
    await start(cue, element, missed);
  } catch (error) {
    console.error("[audioImpulse] error:", error);
  }
}

async function start(cue: CueAudioImpulse, element: Element | null, missed: number): Promise<void> {
  const seconds = (numberIn(cue.params["lifetime"]) ?? Number.POSITIVE_INFINITY) - missed;
  if (seconds <= 0) return;
  const path = poolPath(cue);
  if (!path) {
    console.warn("[audioImpulse] Missing path:", cue.params);
    return;
  }
  const uid = cueUid(cue, element);
  if (!audioImpulses.has(uid)) {
    const isWanted = takeStartToken(element, uid);
    const pool = knownPool(uid, path) ?? (await ensureAudioPool(uid, { path, mode: String(cue.mode) }));
    if (!isWanted()) return;
    if (pool.files.length === 0) {
      console.warn("[audioImpulse] Empty pool:", cue.params);
      return;
    }
    // Another trigger may have waited for the same list.
    if (!audioImpulses.has(uid)) {
      const process = new ImpulseProcess({ uid, cue, element, pool });
      audioImpulses.set(uid, process);
      process.start();
      if (Number.isFinite(seconds))
        runAfter(seconds * 1000, () => audioImpulses.get(uid) === process && stopAudioImpulse(uid));
      return;
    }
  }
  await audioImpulses.get(uid)?.update(cue);
}

/** Ends a process and fades its hits, in its own time when no seconds are given. */
export function stopAudioImpulse(uid: string, releaseSec = 0): void {
  const process = audioImpulses.get(uid);
  audioImpulses.delete(uid);
  process?.stop(releaseSec);
}

function stopAllAudioImpulses(): void {
  for (const uid of [...audioImpulses.keys()]) stopAudioImpulse(uid);
}

// Heard before the hits themselves are stopped, so that they fade as their process says.
onSoundsStopped((stopped, fade) => {
  for (const uid of [...audioImpulses.keys()])
    if (stopped === null || uid === stopped) stopAudioImpulse(uid, numberIn(fade));
});
registerSounds({
  keys: () => audioImpulses.keys(),
  uidOf: (uid) => uid,
  elementOf: (uid) => audioImpulses.get(uid)?.element,
  stop: (uid, fade) => stopAudioImpulse(uid, numberIn(fade)),
});
publish({ audioImpulses, stopAllAudioImpulses });
