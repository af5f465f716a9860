import type { ArgsOf, ParamsOf } from "../parser/ast.ts";
import type { MovingType } from "../parser/kinds/cueKinds.ts";
import type { AnimCfg, LabelStyle } from "./animCfg.ts";
import type { AnimEntry } from "./registry.ts";
import type { Run } from "./run.ts";
import type { Stage } from "./stage.ts";

/** What one kind of cue does with its element. */
export interface ElementBehaviour<Type extends MovingType, Plan extends AnyPlan = AnyPlan> {
  /** Gives the element to the performers' hands, where its cue says so. True when that is done: it has no run then. */
  giveToHands?(element: SVGGraphicsElement, uid: string, args: ArgsOf<Type>): boolean;
  /** What the arguments mean; null, after a warning, when nothing can come of them. */
  plan(args: ParamsOf<Type>, uid: string): Plan | null;
  /** The look in which the element waits for its start. */
  pose?(stage: Stage, plan: Plan): void;
  /** Sets the element going; null when there is nothing to do. */
  begin(stage: Stage, plan: Plan): Run | null;
  /** Takes new values: the cue of an armed animation fires again, and may say something else by now. */
  retune?(entry: AnimEntry, args: ArgsOf<Type>): void;
  /** Puts the element back to how it was drawn. */
  rest?(stage: Stage): void;
  readonly manners?: Manners;
}

export interface AnyPlan {
  /** The mode in which it moves, such as "sequence". */
  readonly mode: string;
  /** How the registry calls it; left out, as its kind. */
  readonly listedAs?: string;
  /** What others read of the plan. */
  readonly shared?: Pick<AnimCfg, "to" | "path" | "isScattered">;
  /** It follows signals from the first moment, whatever fires its cue. */
  readonly isBound?: boolean;
}

/** Where the kinds differ. Each has grown habits of its own, and scores rely on them. */
export interface Manners {
  readonly label?: LabelStyle;
  /** Where performers read what it sends as OSC: on the element, or on the path that it travels. */
  readonly valueAt?: "center" | "bbox" | "path";
  /** A cue without a `uid:` gets a name of its own even where its element has an id. */
  readonly ignoresId?: true;
  /** Stands above its neighbours, where hands can reach it. */
  readonly isRaised?: true;
  /** Looks from the beginning as it does once it runs. Where others only appear, its cue begins it anew. */
  readonly showsAtOnce?: true;
  /** Each firing of its cue begins it anew, after a delay of its own, where others are only armed or appear. */
  readonly beginsAnew?: true;
  /** With this `trig:` its cue also starts what is armed, and performers only pause it. */
  readonly startsArmed?: string;
  /** A performer's hit is followed by its `tdelay:` as well. */
  readonly delaysHits?: true;
  /** Nothing but its `trig:` starts it. Others also start by their cue, and on pages, without a playhead, by themselves. */
  readonly startsAsWritten?: true;
}
