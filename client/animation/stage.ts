import type { OscMessage } from "../../common/oscPacket.ts";
import { sendOSC } from "../control/oscOutput.ts";
import { publish, restore } from "../control/publish.ts";
import { makeListeners } from "../core/listeners.ts";
import type { CueValue } from "../parser/ast.ts";
import { type AnimCfg, isOscEnabled } from "./animCfg.ts";
import { type SpeedOptions, setupSpeedBinding } from "./cueParamBinding.ts";

/** What a run has to do with the rest of the world. */
export interface Stage {
  readonly element: SVGGraphicsElement;
  readonly cfg: AnimCfg;
  /** The phase 0..1 at which the run begins, for one that others have begun before; null for a fresh start. */
  readonly resumeAt: number | null;
  /** Lets the run's speed follow what its `dur:` follows; with plain seconds it is 1. */
  followSpeed(dur: CueValue | undefined, options: Omit<SpeedOptions, "kind">): void;
  /**
   * Says in each frame where the run stands: 0..1, undefined where there is no way to go, and by the channels of the
   * signal bus.
   */
  report(t: number | undefined, channels: Readonly<Record<string, number>>): void;
  /** Sends a value while OSC is on; an immediate one always arrives. Made only then, since it may be asked each frame. */
  send(make: () => SentValue, options?: { readonly immediate?: boolean }): void;
}

export interface SentValue {
  readonly message: OscMessage;
  /** What performers see of it. */
  readonly text: string;
}

const sentValues = makeListeners<[cfg: AnimCfg, text: string]>("[animation] A value is not shown:");

/** Called with each value that goes out as OSC. */
export const onValueSent = sentValues.add;

export function makeStage(element: SVGGraphicsElement, cfg: AnimCfg, resumeAt: number | null): Stage {
  // What joins a run of other pages begins in the middle of it: no threshold was passed on the way there.
  let tell = resumeAt === null ? publish : restore;
  return {
    ...{ element, cfg, resumeAt },
    followSpeed(dur, options) {
      cfg.dur = options.baseDur;
      setupSpeedBinding(cfg, dur, { kind: cfg.kind, ...options });
    },
    report(t, channels) {
      cfg._currentT = t;
      tell(cfg.kind, cfg.uid, channels);
      tell = publish;
    },
    send(make, options) {
      if (!isOscEnabled(cfg)) return;
      const { message, text } = make();
      sendOSC(message, options);
      sentValues.tell(cfg, text);
    },
  };
}
