import { makeListeners } from "../core/listeners.ts";
import type { CueAst, CueOf, CueType } from "../parser/ast.ts";
import { shouldPlayOnThisClientDSL } from "./roles.ts";

/** How a cue was fired. */
export interface Firing {
  /** The element that carries the cue. */
  readonly element: Element | null;
  /** The cue came from another client. */
  readonly isRemote: boolean;
  /** A performer's hand fired it, not the playhead. */
  readonly byClick?: boolean;
  /** A page that this screen alone turns to: the room is neither told nor paused. */
  readonly isOwnView?: boolean;
}

type CueHandler<Type extends CueType> = (cue: CueOf<Type>, firing: Firing) => unknown;

/** Sounds are played by the clients that the cue names; every other cue runs everywhere. */
const SOUND_TYPES: ReadonlySet<CueType> = new Set<CueType>([
  "cueAudio",
  "cueAudioPool",
  "cueAudioImpulse",
  "cueSynth",
]);

/** Trees that scripts have built may still bear these names. */
const OLDER_TYPES: ReadonlyMap<string, CueType> = new Map([
  ["cueMetro", "cueMetronome"],
  ["page", "cuePage"],
  ["text", "cueText"],
]);

const handlers = new Map<CueType, CueHandler<CueType>>();
const missing = new Set<string>();
const playedElsewhere = makeListeners<[element: Element]>("[cue] A sound of others was not shown:");

/** A kind of cue registers what happens when it fires. */
export function registerCueHandler<Type extends CueType>(type: Type, handler: CueHandler<Type>): void {
  // The map's key is the tree's type, so a handler only ever meets its own kind.
  handlers.set(type, handler as unknown as CueHandler<CueType>);
}

/** Called with the element of a sound that other clients play now and this one does not. */
export const onPlayedElsewhere = playedElsewhere.add;

/** Runs the handler of the cue's kind in this very call, and answers what it answers. */
export function dispatchCue(cue: CueAst, firing: Firing): unknown {
  if (SOUND_TYPES.has(cue.type) && !shouldPlayOnThisClientDSL(cue)) {
    if (firing.element) playedElsewhere.tell(firing.element);
    return undefined;
  }
  const handler = handlers.get(OLDER_TYPES.get(cue.type) ?? cue.type);
  if (handler) return handler(cue as CueOf<CueType>, firing);
  // Once for each kind: a score may hold hundreds of cues that this page cannot run.
  if (!missing.has(cue.type)) console.warn(`[CueDSL] ⚠ Unsupported cue type: ${cue.type}`);
  missing.add(cue.type);
  return undefined;
}
