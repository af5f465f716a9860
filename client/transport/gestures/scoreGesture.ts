import { releaseSpeed, type Sample } from "./releaseSpeed.ts";

/**
 * What fingers, pens and mice on the score mean. Pointers go in, and out comes what the score is asked to do:
 * this file knows no events, and those who listen to the browser know no rules.
 */

/** Travel beyond which a press is no tap, in px. */
const DRAG_THRESHOLD = 10;
const TAP_MAX_MS = 300;
/** Enough to tell how fast a pointer was moving as it lifted. */
const MAX_SAMPLES = 10;

/** Where a pointer is, in px along and across the scroll axis, and when, in ms. */
export interface PointerPlace {
  readonly id: number;
  readonly along: number;
  readonly across: number;
  readonly at: number;
}

export interface Press extends PointerPlace {
  readonly kind: "mouse" | "pen" | "touch";
  readonly button: "primary" | "middle" | "other";
  /** It came down on something that has its own use for it, such as a button or a marker. */
  readonly isTaken: boolean;
  /** It has stopped a gliding score, and so does nothing else by itself. */
  readonly isBrake: boolean;
}

export type Fingers = readonly [PointerPlace, PointerPlace];

export type ScoreIntent =
  /** The score follows the pointer, which is so far along the scroll axis from its press. "grab" is the first step. */
  | { readonly type: "grab" | "scrub"; readonly travel: number }
  /** The score was let go at this speed, in px per second. */
  | { readonly type: "throw"; readonly speed: number }
  /** The gesture was broken off. */
  | { readonly type: "drop" }
  | { readonly type: "pinch start" | "pinch"; readonly fingers: Fingers }
  | { readonly type: "pinch end" }
  | { readonly type: "pan start" }
  /** The pointer has come this far across the scroll axis since the pan began. */
  | { readonly type: "pan"; readonly travel: number }
  | { readonly type: "tap" };

/** What the page allows at the moment. */
export interface Allowed {
  /** To play and jump by double taps. */
  readonly tap: boolean;
  /** To move the playhead, and so the room. */
  readonly seek: boolean;
  /** To zoom and pan by touch. */
  readonly pinch: boolean;
  /** To pan with the middle button. */
  readonly middlePan: boolean;
  /** To pan with one finger. */
  readonly fingerPan: boolean;
}

type Phase =
  | { readonly is: "idle" }
  | { readonly is: "pressed"; readonly press: Press; readonly hasDrifted: boolean }
  | { readonly is: "scrubbing"; readonly press: Press; readonly samples: Sample[] }
  | { readonly is: "panning"; readonly start: PointerPlace }
  | { readonly is: "pinching" }
  /** What is still down means nothing more until all of it has lifted. */
  | { readonly is: "spent" };

const IDLE: Phase = { is: "idle" };
const SPENT: Phase = { is: "spent" };

export function makeScoreGesture(allowed: () => Allowed) {
  let phase: Phase = IDLE;
  const down = new Map<number, { readonly isFinger: boolean; place: PointerPlace }>();

  const fingers = () => [...down.values()].filter(({ isFinger }) => isFinger).map(({ place }) => place);

  function leadsPhase({ id }: PointerPlace): boolean {
    if (phase.is === "panning") return phase.start.id === id;
    return (phase.is === "pressed" || phase.is === "scrubbing") && phase.press.id === id;
  }

  /** Ends the gesture of one pointer while it is still down. */
  function breakOff(scrubEnd: ScoreIntent): ScoreIntent[] {
    const wasScrubbing = phase.is === "scrubbing";
    phase = SPENT;
    return wasScrubbing ? [scrubEnd] : [];
  }

  function startPinch(): ScoreIntent[] {
    const [a, b] = fingers();
    if (!a || !b || !allowed().pinch) return [];
    phase = { is: "pinching" };
    return [{ type: "pinch start", fingers: [a, b] }];
  }

  function pinch(): ScoreIntent[] {
    const [a, b, third] = fingers();
    return a && b && !third && allowed().pinch ? [{ type: "pinch", fingers: [a, b] }] : [];
  }

  function drag(press: Press, place: PointerPlace): ScoreIntent[] {
    if (!allowed().seek) return breakOff({ type: "drop" });
    const along = place.along - press.along;
    if (phase.is === "scrubbing") {
      phase.samples.push(place);
      if (phase.samples.length > MAX_SAMPLES) phase.samples.shift();
      return [{ type: "scrub", travel: along }];
    }
    const across = Math.abs(place.across - press.across);
    if (across > Math.abs(along) && across > DRAG_THRESHOLD) return drift(press, place);
    if (Math.abs(along) <= DRAG_THRESHOLD) return [];
    phase = { is: "scrubbing", press, samples: [press, place] };
    return [{ type: "grab", travel: along }];
  }

  /** A press has gone across the scroll axis. A finger may still turn and take the score along. */
  function drift(press: Press, place: PointerPlace): ScoreIntent[] {
    if (press.kind !== "touch") return breakOff({ type: "drop" });
    const pans = allowed().fingerPan;
    phase = pans ? { is: "panning", start: place } : { is: "pressed", press, hasDrifted: true };
    return pans ? [{ type: "pan start" }] : [];
  }

  function end(place: PointerPlace): ScoreIntent[] {
    if (phase.is === "scrubbing") {
      const { samples } = phase;
      return [allowed().seek ? { type: "throw", speed: releaseSpeed(samples, place.at) } : { type: "drop" }];
    }
    if (phase.is !== "pressed") return [];
    const { press, hasDrifted } = phase;
    const isTap = press.kind !== "mouse" && !press.isBrake && !hasDrifted;
    return isTap && allowed().tap && place.at - press.at <= TAP_MAX_MS ? [{ type: "tap" }] : [];
  }

  /** A pointer is gone, lifted or taken away by the system. */
  function leave(id: number, intents: ScoreIntent[]): ScoreIntent[] {
    if (!down.delete(id)) return [];
    const left = fingers().length;
    const wasPinching = phase.is === "pinching";
    if (down.size === 0) phase = IDLE;
    else if (!wasPinching || left < 2) phase = SPENT;
    if (!wasPinching) return intents;
    // Of three fingers two are left: they pinch on from where they are.
    return left === 2 ? startPinch() : left < 2 ? [{ type: "pinch end" }] : [];
  }

  return {
    press(press: Press): ScoreIntent[] {
      const isFinger = press.kind === "touch";
      down.set(press.id, { isFinger, place: press });
      if (isFinger && fingers().length === 2) {
        return [...breakOff({ type: "throw", speed: 0 }), ...startPinch()];
      }
      if (down.size > 1) return [];
      const { tap, middlePan } = allowed();
      phase = SPENT;
      if (press.isTaken) return [];
      if (press.button === "primary" && tap) phase = { is: "pressed", press, hasDrifted: false };
      if (press.button !== "middle" || !middlePan) return [];
      phase = { is: "panning", start: press };
      return [{ type: "pan start" }];
    },

    move(place: PointerPlace): ScoreIntent[] {
      const pointer = down.get(place.id);
      if (!pointer) return [];
      pointer.place = place;
      if (phase.is === "pinching") return pinch();
      if (!leadsPhase(place)) return [];
      if (phase.is === "panning") return [{ type: "pan", travel: place.across - phase.start.across }];
      return "press" in phase ? drag(phase.press, place) : [];
    },

    lift(place: PointerPlace): ScoreIntent[] {
      return leave(place.id, leadsPhase(place) ? end(place) : []);
    },

    cancel(place: PointerPlace): ScoreIntent[] {
      return leave(place.id, leadsPhase(place) ? breakOff({ type: "drop" }) : []);
    },
  };
}
