import type { OscMessage } from "../../common/oscPacket.ts";
import { sendOSC } from "../control/oscOutput.ts";
import { makeListeners } from "../core/listeners.ts";
import type { Scope } from "../core/scope.ts";
import type { CueValue } from "../parser/ast.ts";
import { scopeOf } from "../state/cueScope.ts";
import { type AnimCfg, isOscEnabled } from "./animCfg.ts";
import { noteCarried, publishPlace } from "./carried.ts";
import { type SpeedOptions, setupSpeedBinding } from "./cueParamBinding.ts";
import type { RunPlace } from "./run.ts";

/** What a run has to do with the rest of the world. */
export interface Stage {
  readonly element: SVGGraphicsElement;
  readonly cfg: AnimCfg;
  /** Ends with the run. */
  readonly life: Scope;
  /** Where the run begins, for one that others have begun before; null for a fresh start. */
  readonly resumeAt: RunPlace | null;
  /** Lets the run's speed follow what its `dur:` follows; with plain seconds it is 1. */
  followSpeed(dur: CueValue | undefined, options: Omit<SpeedOptions, "kind">): void;
  /** Says in each frame where the run stands: 0..1, undefined for nowhere to go, and by the channels of the signal bus. */
  report(t: number | undefined, channels: Readonly<Record<string, number>>): void;
  /** Sends a value while OSC is on; an immediate one always arrives. Made only then, since it may be asked each frame. */
  send(make: () => SentValue, options?: { readonly immediate?: boolean }): void;
  /** Tells performers something in place of the value, until the next one goes out. */
  note(text: string): void;
}

export interface SentValue {
  readonly message: OscMessage;
  /** What performers see of it. */
  readonly text: string;
}

const sentValues = makeListeners<[stage: Stage, text: string | null, message?: OscMessage]>(
  "[animation] A value is not shown:",
);

/** Called with each value that goes out as OSC, and with null once that has been switched off. */
export const onValueSent = sentValues.add;

export function makeStage(
  element: SVGGraphicsElement,
  cfg: AnimCfg,
  {
    resumeAt = null,
    life = scopeOf(element),
  }: { readonly resumeAt?: RunPlace | null; readonly life?: Scope } = {},
): Stage {
  if (resumeAt) noteCarried(cfg);
  let isHeard = false;
  const stage: Stage = {
    element,
    cfg,
    life,
    resumeAt,
    followSpeed(dur, options) {
      cfg.dur = options.baseDur;
      life.add(setupSpeedBinding(cfg, dur, { kind: cfg.kind, ...options }).unbind);
    },
    report(t, channels) {
      cfg._currentT = t;
      publishPlace(cfg, channels);
    },
    send(make, options) {
      if (!isOscEnabled(cfg)) {
        if (isHeard) sentValues.tell(stage, null);
        isHeard = false;
        return;
      }
      isHeard = true;
      const { message, text } = make();
      sendOSC(message, options);
      sentValues.tell(stage, text, message);
    },
    note(text) {
      if (isOscEnabled(cfg)) sentValues.tell(stage, text);
    },
  };
  return stage;
}
