import { within01 } from "../../../common/within01.ts";
import { getEasing } from "../../control/easing.ts";
import { watchFrame } from "../../core/frame.ts";
import { onProject } from "../../state/followedProject.ts";
import type { Positions, PresetTarget } from "./target.ts";

export interface Motion<Place> {
  /** Seconds. */
  readonly dur: number;
  readonly ease: unknown;
  /** Ms of the page's clock. */
  readonly startTime: number;
  /** Where they set out; where they are, unless it is known better. */
  readonly from?: Positions<Place> | undefined;
  readonly onComplete?: (() => void) | undefined;
}

interface Tween<Place> extends Motion<Place> {
  readonly from: Positions<Place>;
  readonly to: Positions<Place>;
  readonly easing: (progress: number) => number;
}

/** Of what set out then, by the page's clock, all that no hand has taken since. */
export type Free<Place> = (positions: Positions<Place>, startTime: number) => Positions<Place>;

/** What glides at the moment, by pad or group. One that sets out anew ends all that set out with it before. */
export function makeTweens<Place>(
  target: Pick<PresetTarget<Place>, "apply" | "between" | "capture">,
  free: Free<Place>,
) {
  const running = new Map<string, Tween<Place>>();
  let endWatching: (() => void) | null = null;

  /** Ends them where they were at that time, which is one place on all pages. */
  function end(ended: ReadonlySet<Tween<Place> | undefined>, at: number): void {
    for (const [uid, tween] of running) if (ended.has(tween)) running.delete(uid);
    for (const tween of ended) if (tween) put(tween, at);
  }

  function halt(uids: readonly string[], at: number): void {
    end(new Set(uids.map((uid) => running.get(uid))), at);
  }

  /** Answers how far they are then, 0..1. */
  function put({ from, to, startTime, dur, easing }: Tween<Place>, now: number): number {
    const progress = dur > 0 ? within01((now - startTime) / (dur * 1000)) : 1;
    const eased = progress === 1 ? 1 : easing(progress);
    for (const [uid, places] of Object.entries(free(to, startTime))) {
      const onTheWay = Object.entries(places).map(
        ([id, place]) => [id, target.between(from[uid]?.[id], place, eased)] as const,
      );
      target.apply(uid, Object.fromEntries(onTheWay));
    }
    return progress;
  }

  function move(tween: Tween<Place>, now: number): void {
    if (put(tween, now) < 1) return;
    for (const uid of Object.keys(tween.to)) running.delete(uid);
    tween.onComplete?.();
  }

  function moveAll(now: number): void {
    for (const tween of new Set(running.values())) move(tween, now);
    if (running.size > 0) return;
    endWatching?.();
    endWatching = null;
  }

  // The next project may have pads and faders of the same names.
  onProject("another", () => running.clear());

  return {
    running: running as ReadonlyMap<string, Motion<Place>>,
    halt,

    /** Where they were at that time. What has set out since then goes on, unless that is ended as well. */
    haltAll(at = performance.now(), isLaterEnded = false): void {
      end(new Set([...running.values()].filter(({ startTime }) => isLaterEnded || startTime <= at)), at);
    },

    begin(to: Positions<Place>, motion: Motion<Place>): void {
      const uids = Object.keys(to);
      halt(uids, motion.startTime);
      const tween = {
        ...motion,
        from: { ...target.capture(), ...motion.from },
        to,
        easing: getEasing(motion.ease),
      };
      for (const uid of uids) running.set(uid, tween);
      endWatching ??= watchFrame("animations", ({ now }) => moveAll(now));
      move(tween, performance.now());
    },
  };
}
