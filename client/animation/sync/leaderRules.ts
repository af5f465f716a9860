/** How this page stands to the one that shows all others where the animations are. */
export type Role =
  /** It has just loaded, and knows of no leader. */
  | "new"
  | "follower"
  /** The leader has gone, and one of the others must take its place. */
  | "orphan"
  | "leader";

export type LeadEvent =
  /** The room says that another page leads, or that page is heard. */
  | "led"
  /** The room has lost its leader. */
  | "left"
  /** The page has waited for its turn, and heard of no other leader meanwhile. */
  | "turn"
  /** A performer here has started something. */
  | "hand";

const STEPS: Readonly<Record<Role, Partial<Record<LeadEvent, Role>>>> = {
  new: { led: "follower", left: "orphan", turn: "leader", hand: "leader" },
  follower: { led: "follower", left: "orphan", turn: "leader", hand: "leader" },
  orphan: { led: "follower", turn: "leader", hand: "leader" },
  // Only the room ends it: of two leaders it tells one.
  leader: { led: "follower" },
};

/** What the page becomes; undefined when it goes on as it is. */
export function nextRole(role: Role, event: LeadEvent): Role | undefined {
  return STEPS[role][event];
}

/** Ms until a page's turn, given a random number 0..1: pages that lose their leader together must not all step forward. */
export function waitForTurn(role: Exclude<Role, "leader">, chance: number, isHidden: boolean): number {
  switch (role) {
    case "new":
      return 2000 + 2000 * chance;
    // A leader that says nothing for so long is connected, but stuck.
    case "follower":
      return 8000 + 2000 * chance;
    // One that is looked at comes first.
    case "orphan":
      return 100 + 400 * chance + (isHidden ? 1000 : 0);
  }
}
