import { createAnimationLoop } from "../../animation/animationLoop.ts";
import type { Run } from "../../animation/run.ts";
import type { Stage } from "../../animation/stage.ts";
import { getEasing } from "../../control/easing.ts";
import { registerFaderDefault } from "../../control/faderDefaults.ts";
import { bindParam, isOscRef, isSignalRef } from "../../control/paramBinding.ts";
import { pathOf } from "../../control/paramBus.ts";
import type { CueValue, ParamsOf, SignalRef } from "../../parser/ast.ts";
import { keepSharp } from "./keepSharp.ts";
import { AS_DRAWN, channelsOf, resize, type Size, sendSize } from "./scaler.ts";

/** What a signal without a range of its own can make of the element. */
const USUAL_RANGE = [0.1, 3] as const;

/** WebKit drops a drawing's layer at large sizes unless it is told to keep it. */
const HINT = /^(?!.*(?:chrome|android)).*safari/i.test(navigator.userAgent) ? " translateZ(0)" : "";

export function isFollowing(value: CueValue | undefined): boolean {
  return isSignalRef(value) || isOscRef(value);
}

/** Lets the element's sides follow signals; with `decay:` it springs back to its own size after each new value. */
export function followSize(stage: Stage, { sx, sy, decay, ease = "easeOutExpo" }: ParamsOf<"cueScale">): Run {
  const { element, cfg, report } = stage;
  let size: Size = { x: startOf(sx), y: startOf(sy) };
  const show = (next: Size) => {
    size = next;
    keepSharp(resize(element, size, HINT));
    report(undefined, channelsOf(size));
    sendSize(stage, size);
  };
  const spring = makeSpring(Number(decay) || 0, ease, show);
  const take = (next: Partial<Size>) => {
    show({ ...size, ...next });
    spring.release(size);
  };

  resize(element, size, HINT);
  const bindings = isSameLink(sx, sy)
    ? [follow(sx, `scale:${cfg.uid}:sx`, (value) => take({ x: value, y: value }))]
    : [
        follow(sx, `scale:${cfg.uid}:sx`, (x) => take({ x })),
        follow(sy, `scale:${cfg.uid}:sy`, (y) => take({ y })),
      ];
  return {
    kind: "bound",
    pause() {},
    play() {},
    stop() {
      spring.stop();
      for (const unbind of bindings) unbind();
    },
  };
}

function makeSpring(seconds: number, ease: CueValue, show: (size: Size) => void) {
  const easing = getEasing(ease);
  let from = AS_DRAWN;
  const loop = createAnimationLoop({
    dur: seconds,
    loop: 1,
    onTick(progress) {
      const left = 1 - easing(progress);
      show({ x: 1 + (from.x - 1) * left, y: 1 + (from.y - 1) * left });
    },
  });
  return {
    stop: loop.stop,
    /** Lets go of it at a size; what it was at before no longer counts. */
    release(size: Size) {
      if (!(seconds > 0)) return;
      from = size;
      loop.stop();
      loop.reset();
      loop.start();
    },
  };
}

/** Answers how to end it. */
function follow(link: CueValue | undefined, owner: string, update: (value: number) => void): () => void {
  if (!isFollowing(link)) return () => {};
  const { range: [min, max] = USUAL_RANGE, default: start } = detailsOf(link);
  if (isSignalRef(link) && link.type === "signalRef" && start !== undefined)
    registerFaderDefault(link.source, link.channel, min, max, start);
  return bindParam(link, update, { min, max, owner, ...(start !== undefined && { default: start }) }).unbind;
}

/** The size of a side before its signal has spoken. */
function startOf(link: CueValue | undefined): number {
  const { range, default: start } = detailsOf(link);
  return start ?? range?.[0] ?? 1;
}

function detailsOf(link: CueValue | undefined): Pick<SignalRef, "range" | "default"> {
  return isOscRef(link) || (isSignalRef(link) && link.type === "signalRef") ? link : {};
}

function isSameLink(one: CueValue | undefined, other: CueValue | undefined): boolean {
  const [first, second] = [one, other].map((link) => {
    if (isOscRef(link)) return pathOf(link);
    return isSignalRef(link) && link.type === "signalRef" ? pathOf(link) : null;
  });
  return first !== null && first === second;
}
