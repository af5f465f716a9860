/*
 * Checks how buses are found and registered, how faders and the mixer panel move them, how a new
 * piece resets them, and how a bus falls silent. All but the last test work on the page's one live
 * audio context, whose buses are shared: what one test registers or sets is there for the next.
 * Controls glide in real time, so their values are polled. The last test renders strips offline
 * instead, where samples can be measured.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { set } from "../../control/paramBus.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { sharedAudioCtx } from "./audioContext.ts";
import { busNamed, getBus, masterOutput, masterVolume, registerBus } from "./buses.ts";
import { connectBusGain, connectBusPan, connectBusReverb, connectMasterFilter } from "./busFaders.ts";
import { buildMasterBus } from "./channelStrip.ts";
import "./mixer.ts";

/** Controls glide: what they are set to is reached a moment later. */
const reaches = (parameter: AudioParam, value: number) =>
  expect.poll(() => parameter.value / value).toBeCloseTo(1, 1);

test("sounds go to the bus that they name, or to the dry one", () => {
  const input = registerBus("choir");
  expect(getBus("choir")).toBe(input);
  // Options given for a known bus change nothing, and the same input comes back.
  expect(registerBus("choir", { threshold: -40 })).toBe(input);
  expect(registerBus("dry")).toBe(masterOutput);
  for (const name of [undefined, "", "nowhere"]) expect(getBus(name)).toBe(masterOutput);
});

test("faders move the buses by the fader's own curve, the one bound last alone", async () => {
  const { gain } = getBus("fx");
  connectBusGain("fx", "first");
  connectBusGain("fx", "second", 0.2, 1);
  set("first.t", 1);
  set("second.t", 0.5);
  // Half way between 0.2 and 1 gives 0.4, not 0.6: the curve is squared, 0.2 + 0.8 × 0.25. The
  // polled ratio may be off by less than 0.05, so a target of 0 cannot be checked this way.
  await reaches(gain, 0.4);
  connectBusReverb("fx", "second");
  // No bus has to be called "vol": the name then stands for the pan of the master volume.
  connectBusPan("vol", "second");
  connectMasterFilter("tone", "edge");
  // Registered after the filter was bound, this bus must still follow the fader.
  registerBus("later");
  set("second.t", 1);
  set("tone.t", 0.5);
  await reaches(busNamed("fx")!.reverbSend.gain, 0.6);
  await reaches(masterVolume.pan.pan, 1);
  await reaches(busNamed("later")!.filter.frequency, 632);
});

test("a mixer panel reads what it has set", async () => {
  const { _mixerAPI: mixer } = globalThis as unknown as {
    _mixerAPI: Record<string, (...args: unknown[]) => Record<string, number>>;
  };
  // The panel answers with the place of the fader, the root of the gain: 0.85 gives about 0.92.
  expect(mixer["getMaster"]!()["gain"]).toBeCloseTo(Math.sqrt(0.85));
  mixer["setGain"]!("synth", 0.5);
  mixer["setFreq"]!("synth", 0.3);
  mixer["setDelay"]!("synth", 0.8);
  const rounded = () => {
    const { gain, freq, delay } = mixer["get"]!("synth");
    return [gain, freq, delay].map((value) => value?.toFixed(2));
  };
  await expect.poll(rounded).toEqual(["0.50", "0.30", "0.80"]);
});

test("a piece begins with the mixer as it was built, whatever the last one has done to it", async () => {
  const { filter, reverbSend } = busNamed("synth")!;
  connectBusGain("vol", "end");
  connectMasterFilter("end", "edge");
  connectBusReverb("synth", "end");
  masterVolume.gain.gain.value = 0;
  set("end.t", 0.5);
  // The fader's glide has to arrive first, or there would be nothing to put back.
  await reaches(filter.frequency, 632);
  void reachMoment("another");
  // The fader has been let go by now, so this value must not reach any control.
  set("end.t", 0.1);
  // The reset is planned 0.2 seconds ahead on the audio clock, hence the polling.
  await expect
    .poll(() => [filter.frequency, masterVolume.gain.gain, reverbSend.gain].map(({ value }) => value))
    .toEqual([20_000, expect.closeTo(0.85), 0]);
});

test("a bus gives its delay and its reverb on until they are hushed", async () => {
  // A busy machine takes longer than the time that it renders.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  // Each call builds its own context and strip, so the hushed run and the untouched one differ in
  // nothing but the act.
  const echoesAfter = async (act: "hush" | "wait") => {
    const stage = new OfflineAudioContext(2, 48_000, 48_000);
    const strip = buildMasterBus(stage, {});
    strip.furnish();
    strip.delaySend.gain.value = 0.6;
    strip.reverbSend.gain.value = 0.6;
    strip.output.connect(stage.destination);
    const click = new ConstantSourceNode(stage);
    click.connect(strip.input);
    click.start(0);
    click.stop(0.1);
    // In the middle of an echo.
    void stage.suspend(0.4).then(() => {
      if (act === "hush") strip.hush();
      void stage.resume();
    });
    const heard = (await stage.startRendering()).getChannelData(0);
    // The stop at 0.4 seconds is sample 19,200. The first stretch surrounds it, to catch a click;
    // the second begins about 37 milliseconds later, when a hushed bus has to be silent.
    const [during, after] = [heard.subarray(19_000, 21_000), heard.subarray(21_000)];
    return {
      level: Math.max(...after.map(Math.abs)),
      click: Math.max(...during.slice(1).map((sample, index) => Math.abs(sample - during[index]!))),
    };
  };
  const { level, click } = await echoesAfter("wait");
  expect(level).toBeGreaterThan(0.1);
  const hushed = await echoesAfter("hush");
  expect(hushed.level).toBeLessThan(0.001);
  // The echo has steps of its own, so hushing is measured against the run that only waits.
  expect(hushed.click).toBeLessThan(click + 0.01);
  expect(sharedAudioCtx.state).toBe("running");
});
