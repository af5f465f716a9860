import { rampTo } from "./voiceEffects.ts";

/** An audio context that can be muted, and whose clock stops and goes on without a click. */
export interface StageContext extends AudioContext {
  /** While it is muted, its clock stands still, and nobody who wants to play wakes it. */
  isMuted: boolean;
  /** The page itself has stopped its clock. */
  isHeld: boolean;
  /** All that sounds leaves through this door. It closes before the clock stops, and opens as that goes on. */
  readonly door: GainNode;
}

/** Seconds in which the door opens or closes. */
const SOFT = 0.01;
/** Milliseconds after which a clock is stopped although it has not come to the end of the fade. */
const PATIENCE_MS = 200;

export function withSoftStops(audio: AudioContext): StageContext {
  const door = new GainNode(audio);
  const resume = audio.resume.bind(audio);
  const suspend = audio.suspend.bind(audio);
  door.connect(audio.destination);
  const stage: StageContext = Object.assign(audio, { isMuted: false, isHeld: false, door });

  function hold(isHeld: boolean): void {
    if (isHeld !== stage.isHeld) rampTo(door.gain, isHeld ? 0 : 1, audio.currentTime, SOFT);
    stage.isHeld = isHeld;
  }

  stage.resume = async () => {
    if (stage.isMuted) return;
    hold(false);
    await resume();
  };
  stage.suspend = async () => {
    hold(true);
    // What is computed is heard later.
    const silentAt = audio.currentTime + SOFT + (audio.outputLatency || audio.baseLatency || 0);
    const latest = performance.now() + PATIENCE_MS;
    while (audio.state === "running" && audio.currentTime <= silentAt && performance.now() < latest)
      await new Promise((resolve) => setTimeout(resolve, 1));
    // Somebody may have let it go on meanwhile.
    if (stage.isHeld) await suspend();
  };
  return stage;
}
