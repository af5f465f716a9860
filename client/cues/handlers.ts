import type { CueAst, CueOf, CueType } from "../parser/ast.ts";

/** How a cue was fired. */
export interface Firing {
  /** The element that carries the cue. */
  readonly element: Element | null;
  /** The cue came from another client. */
  readonly isRemote: boolean;
}

type CueHandler<Type extends CueType> = (cue: CueOf<Type>, firing: Firing) => unknown;

const handlers = new Map<CueType, CueHandler<CueType>>();

/** A kind of cue registers what happens when it fires. */
export function registerCueHandler<Type extends CueType>(type: Type, handler: CueHandler<Type>): void {
  // The map's key is the tree's type, so a handler only ever meets its own kind.
  handlers.set(type, handler as unknown as CueHandler<CueType>);
}

/** Runs the handler of the cue's kind in this very call, and answers what it answers. */
export function dispatchCue(cue: CueAst, firing: Firing): unknown {
  const handler = handlers.get(cue.type);
  if (!handler) {
    console.warn(`[CueDSL] ⚠ Unsupported cue type: ${cue.type}`);
    return undefined;
  }
  return handler(cue as CueOf<CueType>, firing);
}
