const VIEWS = ["score", "live", "signals", "controlxy", "transport"] as const;
export type View = (typeof VIEWS)[number];

/** Which view the address asks for; anything unknown is the score. */
export function viewOf(search: string): View {
  const asked = new URLSearchParams(search).get("view")?.trim().toLowerCase();
  return VIEWS.find((view) => view === asked) ?? "score";
}

/** Read once, since it is asked for in every frame. */
const view = viewOf(globalThis.location?.search ?? "");

/** Only the score view runs cues; the others show one panel of the room. */
export function isScoreView(): boolean {
  return view === "score";
}

export function isDedicatedView(): boolean {
  return !isScoreView();
}
