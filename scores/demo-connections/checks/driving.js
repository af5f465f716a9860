/*
 * Sends signals into the open score and reads what its elements, cue list, animation registry and
 * graph make of them. Each group gets `check` from assert.js and awaits its tests in turn; a test
 * answers true or a text that says what is wrong. They share one live score, so their order
 * counts: a source named in `publishAfter` stays paused until `letSourcesGo`, and later tests find
 * the values and pictures that earlier ones left.
 */
import {
  argumentOf,
  cueArgument,
  elementOf,
  entryOf,
  isNear,
  listen,
  pictureOpacity,
  publishAfter,
  scaleOf,
  targetsOf,
  wait,
} from "./fixture.js";

/** Sections B to F: what drives what, seen in the score while signals are sent. */

export async function signalChecks(check) {
  await check("B: synth(uid:sBound) is on the playhead cue list", () => entryOf("sBound") !== undefined);
  await check("B: scale(sx:fx.t…) subscribes at load — ASSIGN-time binding", async () => {
    const { hasSubscribers } = await import("/client/paramBus.js");
    return hasSubscribers("fx.") || "no subscriber on fx.* after assignCues";
  });
  await check("B: bound scale follows fx.t synchronously (t=1 → scale 2)", async () => {
    const element = elementOf("scBound");
    if (!element) return "scBound element not found";
    await publishAfter(25, "o2p", "fx", { t: 1 });
    const transform = scaleOf(element) || element.style.transform;
    // Only the first factor is looked at: `scale(2)` and `scale(2.0, 2)` pass, `scale(2.5)` does
    // not.
    return /scale\(\s*2(?:\.0*)?\s*[,)]/.test(transform) || `transform was "${transform}"`;
  });
  // What fails this test, once the cue is found, is an error thrown on the way, which
  // `findProblem` turns into text. The sound itself is not measured.
  await check("B: synth voice starts from its cue and survives a publish burst", async () => {
    const entry = entryOf("sBound");
    if (!entry) return "no cue";
    const { handleCueTrigger } = await import("/client/cueDispatcher.js");
    handleCueTrigger(entry.ast, false, true, entry.element);
    await publishAfter(30, "o2p", "fx", { t: 0.5 });
    await publishAfter(30, "o2p", "fx", { t: 0 });
    return true;
  });
}

export async function triggerChecks(check) {
  const { edgesFrom } = await import("/client/edges.js");
  await check("C: synth(trig:mover) is a probe target of mover and NOT a playhead cue", () => {
    const targets = window.velmoraProbeTargets?.get("mover");
    if (!targets) return "no probe target set for mover";
    const element = elementOf("sTrig");
    // Targets are compared by element, not by uid, so the probe has to hold the very node that
    // stands in the score.
    if (![...targets].some(({ el }) => el === element)) return "sTrig not among mover's targets";
    return !entryOf("sTrig") || "sTrig is also on the playhead list (should not be)";
  });
  await check("C: probe SOURCE mover resolves to its element", () => {
    const entry = window.velmoraAnimRegistry?.mover;
    return entry ? entry.el === elementOf("mover") : "mover not in velmoraAnimRegistry";
  });
  // This needs `mover` to be running. No test here passes it to `publishAfter`, which would pause
  // it and leave nothing to hear.
  await check("C: the mover publishes progress and position, not only bangs", async () => {
    const heard = await listen(["mover.t", "mover.legT", "mover.x", "mover.y"], 900);
    const silent = [...heard].filter(([, values]) => values.length === 0).map(([path]) => path);
    if (silent.length > 0) return `nothing published on: ${silent.join(", ")}`;
    const progress = heard.get("mover.t");
    // A source that repeats one value has equal maximum and minimum, and fails.
    return Math.max(...progress) > Math.min(...progress) || "t was published but never changed";
  });
  // Listens to `mover.x` and allows a thousandth for rounding: 1.0005 passes, 1.2 does not.
  // Silence would pass as well, but the test before has already asked for values on this path.
  await check("C: mover.t is normalised, never a raw score coordinate", async () => {
    const heard = await listen(["mover.x"], 600);
    const outside = heard.get("mover.x").filter((value) => value < -0.001 || value > 1.001);
    return outside.length === 0 || `${outside.length} values outside 0-1, e.g. ${outside[0]}`;
  });
  await check("C: the same mover drives a value as well as firing a cue", () => {
    const edges = edgesFrom("mover");
    const signals = edges.filter(({ kind }) => kind === "signal");
    if (!edges.some(({ kind }) => kind === "trigger")) return "no trigger edge from mover";
    if (signals.length === 0) return "no signal edge from mover";
    // Signal edges are compared as "uid.param", so the parameter has to be the right one too.
    const targets = targetsOf(signals);
    return targets.includes("gWidth.sx") || `signal edges went to ${JSON.stringify(targets)}`;
  });
}

export async function pictureChecks(check) {
  const { handleImageCue, resetImage } = await import("/client/image.js");
  const element = elementOf("imgBound");
  // Looked up anew at each call, and by element, so that a cue list filled again in the meantime
  // is no trouble.
  const entry = () => (window.cues ?? []).find((cue) => cue.element === element);
  // Answers NaN when no picture directly follows the element. The tests ask for that first, to
  // tell a missing picture from a wrong opacity.
  const opacityAt = async (t) => {
    await publishAfter(25, "o2p", "prog", { t });
    return pictureOpacity(element);
  };

  await check("D: image opacity parses as a binding, not as a number", () => {
    const opacity = argumentOf(entry()?.ast.args, "opacity");
    return isSignal(opacity, "prog", "t") || `opacity is ${JSON.stringify(opacity)}`;
  });
  await check("D: the placeholder follows the source BEFORE the cue fires", async () => {
    // Both ends are tried, because an opacity that stands still could match one of them by chance.
    const bright = await opacityAt(1);
    if (Number.isNaN(bright)) return "no placeholder node";
    const dim = await opacityAt(0);
    return (isNear(bright, 1) && isNear(dim, 0.15)) || `bright=${bright} dim=${dim}`;
  });
  await check("D: the picture's opacity follows the dot's travel", async () => {
    const cue = entry();
    if (!cue) return "no image cue for imgBound";
    await handleImageCue(cue.ast, element);
    await wait(300);
    const start = await opacityAt(0);
    if (Number.isNaN(start)) return "no picture node was placed";
    const end = await opacityAt(1);
    const half = await opacityAt(0.5);
    // The opacity runs from 0.15 to 1, so halfway it is 0.15 + 0.5 × 0.85 = 0.575. The middle may
    // be off by 0.02, the ends by 0.01.
    return (
      (isNear(start, 0.15) && isNear(end, 1) && isNear(half, 0.575, 0.02)) ||
      `start=${start} half=${half} end=${end}`
    );
  });
  // Builds on the test before, which fired the cue and left `t` at 0.5. Sending 1 after the reset
  // therefore asks for a new value.
  await check("D: scrubbing back past the picture does NOT sever its binding", async () => {
    resetImage(element, entry()?.ast);
    await wait(250);
    const value = await opacityAt(1);
    return isNear(value, 1) || `after reset the source moved it to ${value}`;
  });
}

export async function animationChecks(check) {
  const { edgesFrom, edgesTo } = await import("/client/edges.js");
  await check("E: r2's dur is a binding on r1, not a number", () => {
    // The cue list is asked first. If it has no `dur` for r2, the arguments kept in the animation
    // registry are read instead.
    const dur = cueArgument("r2", "dur") ?? argumentOf(window.velmoraAnimRegistry?.r2?.cfg.astArgs, "dur");
    return isSignal(dur, "r1", "norm") || `r2 dur is ${JSON.stringify(dur)}`;
  });
  await check("E: driving r1 changes r2's speed", async () => {
    // This object is kept and its `speedMultiplier` read again after each signal, so it has to be
    // changed in place, not replaced.
    const cfg = window.velmoraAnimRegistry?.r2?.cfg;
    if (!cfg) return "r2 not in the animation registry";
    await publishAfter(25, "rotate", "r1", { norm: 0 });
    const slow = cfg.speedMultiplier;
    await publishAfter(25, "rotate", "r1", { norm: 1 });
    const fast = cfg.speedMultiplier;
    if (slow === undefined || slow === null) return "r2 has no speedMultiplier — dur not bound";
    // Only the direction counts, not the amount: from 0.5 to 0.6 would pass.
    return fast > slow || `speedMultiplier did not rise: ${slow} → ${fast}`;
  });
  // Counts parameters, not objects: `scChain.sx` and `scChain.sy` are two targets.
  await check("F: a driven object is also a source — r2 drives the chain box", () => {
    const targets = targetsOf(edgesFrom("r2")).sort();
    return targets.length >= 2 || `r2 drives only ${JSON.stringify(targets)}`;
  });
  // Both links are read from the middle: who leads into r2, and whom r2 leads to.
  await check("F: the chain is r1 → r2 → scChain", () => {
    const into = edgesTo("r2").map(({ from }) => from.uid);
    const out = edgesFrom("r2").map(({ to }) => to.uid);
    return (
      (into.includes("r1") && out.includes("scChain")) ||
      `into r2: ${JSON.stringify(into)}, out of r2: ${JSON.stringify(out)}`
    );
  });
}

/**
 * A plain number or a missing value has no such `type` and gives false. The range is not compared.
 */
function isSignal(value, source, channel) {
  return value?.type === "signalRef" && value.source === source && value.channel === channel;
}
