/** Whether each element is shown, by its uid. */
type ShownSnapshot = Record<string, { visible?: unknown }>;

/** Which elements of the score are shown, for code that keeps and recalls it together with more. */
export interface ShownElements {
  snapshot(): ShownSnapshot;
  /** Seconds. */
  apply(snapshot: ShownSnapshot, dur: number): void;
}

let current: ShownElements | null = null;

/** To be called by the code that shows and hides elements. */
export function setShownElements(shown: ShownElements): void {
  current = shown;
}

export const shownElements = (): ShownElements | null => current;
