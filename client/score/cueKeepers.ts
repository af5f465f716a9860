/**
 * The rooms above keep things for an element that carries cues: its running animation, its entry in the cue
 * list. When the drawing's macros change an element's cues, they ask the keepers to follow.
 */
export interface CueKeeper {
  /** Stops and forgets what the element's own cues have started and registered. */
  readonly release: (element: Element) => void;
  /** Takes up every cue under the root that is not known yet, as after a mount. */
  readonly scan: (root: Element) => void | Promise<void>;
}

/** In the order in which a drawing is scanned. */
const keepers: Record<"animations" | "cues", CueKeeper | null> = { animations: null, cues: null };

export function setCueKeeper(kind: keyof typeof keepers, keeper: CueKeeper): void {
  keepers[kind] = keeper;
}

export function releaseCues(element: Element): void {
  for (const keeper of Object.values(keepers)) keeper?.release(element);
}

/** As `takeUpCues`, for animations alone; a page that runs none leaves them as they are drawn. */
export async function scanAnimations(root: Element): Promise<void> {
  await keepers.animations?.scan(root);
}

export async function takeUpCues(root: Element): Promise<void> {
  for (const keeper of Object.values(keepers)) await keeper?.scan(root);
}
