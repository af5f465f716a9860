import { within01 } from "../../../common/within01.ts";
import { getEasing } from "../../control/easing.ts";
import { watchFrame } from "../../core/frame.ts";
import type { Positions, PresetTarget } from "./target.ts";

export interface Motion {
  /** Seconds. */
  readonly dur: number;
  readonly ease: unknown;
  /** Ms of the page's clock. */
  readonly startTime: number;
  readonly onComplete?: (() => void) | undefined;
}

/**
 * So long after it has set out, whatever a hand moves leaves a tween: sooner, the word of the hand may be older than the
 * preset, and would reach some pages alone.
 */
const LOOSE_AFTER_MS = 200;

interface Tween<Place> extends Motion {
  /** Taken out of it by hands. */
  readonly loose: Set<string>;
  readonly from: Positions<Place>;
  readonly to: Positions<Place>;
  readonly easing: (progress: number) => number;
}

/** What glides at the moment, by pad or group. One that sets out anew ends all that set out with it before. */
export function makeTweens<Place>(target: PresetTarget<Place>) {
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
  function put({ from, to, startTime, dur, easing, loose }: Tween<Place>, now: number): number {
    const progress = dur > 0 ? within01((now - startTime) / (dur * 1000)) : 1;
    const eased = progress === 1 ? 1 : easing(progress);
    for (const [uid, places] of Object.entries(to)) {
      const held = Object.entries(places).filter(([id]) => !loose.has(keyOf(uid, id)));
      const onTheWay = held.map(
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

  return {
    running: running as ReadonlyMap<string, Motion>,
    halt,

    /** What has set out later goes on. */
    haltAll(at = performance.now()): void {
      end(new Set([...running.values()].filter(({ startTime }) => startTime <= at)), at);
    },

    /** A hand has it now. */
    letGo(uid: string, id: string): void {
      const tween = running.get(uid);
      if (tween && performance.now() - tween.startTime > LOOSE_AFTER_MS) tween.loose.add(keyOf(uid, id));
    },

    begin(to: Positions<Place>, motion: Motion): void {
      const uids = Object.keys(to);
      halt(uids, motion.startTime);
      const tween = {
        ...motion,
        loose: new Set<string>(),
        from: target.capture(),
        to,
        easing: getEasing(motion.ease),
      };
      for (const uid of uids) running.set(uid, tween);
      endWatching ??= watchFrame("animations", ({ now }) => moveAll(now));
      move(tween, performance.now());
    },
  };
}

const keyOf = (uid: string, id: string) => `${uid}\n${id}`;
