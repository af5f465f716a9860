/*
 * Plays hits from a pool of files in a chain of timers, each set only when the hit before it has
 * been dealt with. Settings and pool may change while the chain runs, since a hit reads them as it
 * begins. Voices are found by the uid they share with the process, both to count them against the
 * limit and to fade them at the end.
 */
import { callOff, runAfter, type Timer } from "../../core/runAfter.ts";
import type { CueAudioImpulse, CueValue, ParamsOf } from "../../parser/ast.ts";
import { type PatternGenerator, stepsIn } from "../../parser/patternGenerator.ts";
import { evalMaybeRandom } from "../../parser/randomValues.ts";
import { transport } from "../../state/transport.ts";
import { getWaveform } from "../displays/waveform.ts";
import { sharedAudioCtx } from "../graph/audioContext.ts";
import { ensureAudioPool } from "../pools/audioPools.ts";
import { drawHit } from "../pools/drawHit.ts";
import { playHit } from "../pools/playHit.ts";
import { poolFile, poolPath } from "../pools/poolFolder.ts";
import { type AudioPoolState, selectFromPool } from "../pools/selectFromPool.ts";
import { showPool } from "../pools/showPool.ts";
import { numberIn } from "../voices/steps.ts";
import { voicesOf } from "../voices/voices.ts";
import { drawGap } from "./impulseGap.ts";
import { cueDetails, hitDetails } from "./impulseTexts.ts";

const USUAL_RATE = 30;
const USUAL_POLY = 6;
/** Seconds. */
const USUAL_RELEASE = 0.3;

export interface ImpulseSetup {
  readonly uid: string;
  readonly cue: CueAudioImpulse;
  readonly element: Element | null;
  readonly pool: AudioPoolState;
}

/** Plays files of a folder one after the other, at random moments around a steady rate, until it is stopped. */
export class ImpulseProcess {
  readonly uid: string;
  /** Hits per minute. */
  rate = USUAL_RATE;
  jitter = 0;
  pool: AudioPoolState;
  /**
   * Set once, by stop. A hit may still be loading then, so code that goes on after waiting has to
   * look here.
   */
  stopped = false;
  private cue: CueAudioImpulse;
  readonly element: Element | null;
  private readonly speeds: PatternGenerator | null;
  private timer: Timer | undefined;

  constructor({ uid, cue, element, pool }: ImpulseSetup) {
    this.uid = uid;
    this.element = element;
    this.pool = pool;
    this.speeds = speedsOf(cue.params);
    // The usual poly comes first, so that one written in the cue replaces it.
    this.cue = { ...cue, params: { poly: USUAL_POLY, ...cue.params } };
    this.readRate(cue.params);
  }

  get params(): ParamsOf<"cueAudioImpulse"> {
    return this.cue.params;
  }

  start(): void {
    const { lifetime = "process" } = this.params;
    console.log("[audioImpulse:init]", { uid: this.uid, lifetime });
    // Not awaited, so the first gap runs from the start and not from the end of loading. Errors
    // are caught within hit.
    void this.hit();
    this.schedule();
  }

  /** The gap that has begun keeps its length. A new folder is silent until its files are known. */
  async update(cue: CueAudioImpulse): Promise<void> {
    const { uid } = this;
    const path = poolPath(cue);
    // Has to be compared before the new cue takes the place of the old one.
    const isMoved = path !== poolPath(this.cue);
    // Params missing from the new cue keep their earlier values, but poly, rate and jitter do not:
    // after `poly:12`, a cue without it goes back to 6.
    const poly = cue.params["poly"] ?? USUAL_POLY;
    this.cue = { ...cue, params: { ...this.params, ...cue.params, poly } };
    this.readRate(cue.params);
    const { rate, jitter } = this;
    const told = { ...cue, params: { ...cue.params, rate, jitter, poly } };
    getWaveform(uid)?.setLabel({ details: cueDetails(told) });
    console.log(`[audioImpulse] Hot-updated: ${uid}`, { rate, jitter, poly });
    if (!isMoved) return;
    this.pool = { files: [], mode: this.pool.mode, cursor: 0 };
    const pool = await ensureAudioPool(uid, { path, mode: String(cue.mode) });
    // Another update may have changed the folder during the wait, and this late list must not
    // replace its pool. An empty list leaves the process running in silence.
    if (pool.files.length === 0 || poolPath(this.cue) !== path) return;
    this.pool = pool;
    console.log(`[audioImpulse] Pool rebuilt for ${uid}: ${pool.files.length} files`);
  }

  /** Ends what sounds and what was still to come. */
  stop(releaseSec: number): void {
    this.stopped = true;
    callOff(this.timer);
    const { release, rel } = this.params;
    // Zero counts as not given: with a releaseSec of 0 and `release:0.5`, the fade takes 0.5
    // seconds.
    const fade = releaseSec || numberIn(release) || numberIn(rel) || USUAL_RELEASE;
    console.log(`[audioImpulse] Stopping ${this.uid} with ${fade}s release`);
    for (const voice of voicesOf(this.uid)) {
      // Caught for each voice, so that one that fails does not leave the others sounding.
      try {
        voice.stop(fade);
      } catch (error) {
        console.warn(`[audioImpulse] fadeout failed for ${voice.uid}:`, error);
      }
    }
  }

  private readRate({ rate = USUAL_RATE, jitter = 0 }: ParamsOf<"cueAudioImpulse">): void {
    // A rate that gives no number becomes 0, for which drawGap waits two seconds.
    this.rate = numberIn(rate) ?? 0;
    this.jitter = numberIn(jitter) ?? 0;
  }

  private schedule(): void {
    // Ends the chain when stop came during a hit: its timer had already fired, so calling it off
    // changed nothing.
    if (this.stopped) return;
    // Drawn anew for each hit: a rate of 60 with a jitter of 0.5 waits between 500 and 1500 ms.
    this.timer = runAfter(drawGap(this.rate, this.jitter) * 1000, async () => {
      // A muted page's voices stand still, and would all be heard at once when it is let sound again.
      if (!transport.isSeeking && !sharedAudioCtx.isMuted) await this.hit();
      this.schedule();
    });
  }

  private async hit(): Promise<void> {
    try {
      await this.play();
    } catch (error) {
      console.warn("[audioImpulse] play failed:", error);
    }
  }

  private async play(): Promise<void> {
    const { uid, params, cue, speeds, rate, jitter } = this;
    // What other pages have fired shows here as well.
    const element = this.element ?? getWaveform(uid)?.element ?? null;
    const file = selectFromPool(this.pool);
    if (!file) return;
    const written = params["speed"] ?? params["pitch"];
    const step = numberIn(evalMaybeRandom(speeds ? speeds.next() : written)) ?? 1;
    const values = drawHit(
      { ...cue, params: { ...params, speed: step, pitchMode: pitchModeOf(params) } },
      uid,
    );
    // At the limit a new hit is dropped and no sounding one is cut short. A poly of 0 or less sets
    // no limit.
    const poly = numberIn(params["poly"]) ?? USUAL_POLY;
    // What the hit would have taken is gone with it.
    if (poly > 0 && voicesOf(uid).length >= poly) return;

    // One `fade` serves both ends and goes before the separate values.
    const { fade } = params;
    const isShown = await playHit(cue, element, {
      ...values,
      uid,
      file,
      src: poolFile(cue, file),
      loop: 1,
      fadeIn: fade ?? params["fadein"] ?? params["fadeIn"] ?? 0,
      fadeOut: fade ?? params["fadeout"] ?? params["fadeOut"] ?? 0,
    });
    // The process may have been stopped while the hit was loading; its label is then left alone.
    if (isShown && element && !this.stopped)
      showPool(cue, element, file, hitDetails({ ...values, rate, jitter, speeds, step }));
  }
}

const speedsOf = ({ speed, pitch }: ParamsOf<"cueAudioImpulse">): PatternGenerator | null =>
  stepsIn(speed ?? pitch);

/** A pattern without steps leaves the speed as it is. */
function pitchModeOf({ pitchMode = "none", pitchValues }: ParamsOf<"cueAudioImpulse">): CueValue {
  const hasSteps = Array.isArray(pitchValues) && pitchValues.length > 0;
  return pitchMode === "pattern" && !hasSteps ? "steady" : pitchMode;
}
