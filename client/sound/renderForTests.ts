import { vi } from "vitest";

export const RATE = 48_000;
/** Seconds. */
const TICK = 0.01;

/** What somebody does with a sound while it is rendered, by the second at which it happens. */
export type Acts = Readonly<Record<number, () => unknown>>;

/** Both channels of what is heard on a stage of its own, to the sample. The page's timers go on with its clock. */
export async function renderStage(
  seconds: number,
  begin: (stage: OfflineAudioContext) => void,
  acts: Acts = {},
  rate = RATE,
): Promise<readonly [left: Float32Array, right: Float32Array]> {
  const stage = new OfflineAudioContext(2, seconds * rate, rate);
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
  for (let time = TICK; time < seconds - TICK / 2; time += TICK) {
    void stage.suspend(time).then(() => {
      vi.advanceTimersByTime(TICK * 1000);
      for (const [at, act] of Object.entries(acts)) if (Math.abs(time - Number(at)) < TICK / 2) act();
      void stage.resume();
    });
  }
  begin(stage);
  const heard = await stage.startRendering();
  vi.useRealTimers();
  return [heard.getChannelData(0), heard.getChannelData(1)];
}
