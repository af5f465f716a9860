/** Which page shows the room where its animations stand. The room's sync fills this in. */
export interface Leadership {
  /** This page leads. */
  isLeader(): boolean;
  /** Another page leads. */
  isFollower(): boolean;
  /** A performer here has taken an animation in hand, so the others follow this page from now on. */
  take(): void;
}

let current: Leadership = { isLeader: () => false, isFollower: () => false, take() {} };

export function setLeadership(leadership: Leadership): void {
  current = leadership;
}

export const leadership: Leadership = {
  isLeader: () => current.isLeader(),
  isFollower: () => current.isFollower(),
  take: () => current.take(),
};
