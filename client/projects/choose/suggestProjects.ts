import { isDemo, type ListedProject } from "./projectListing.ts";

const MAX_SUGGESTIONS = 3;
/** The demos that lead a newcomer on, in this order. The first one teaches by being played. */
const ROAD = ["demo-first-steps", "demo-motion", "demo-sounds", "demo-connections"];

export interface Suggestion {
  readonly project: ListedProject;
  readonly why: "Open in the room" | "Continue" | "Start here" | "Open" | "Demo";
}

/**
 * What the start screen offers within one click: what the others have open, where this browser left off, then the server's own projects, since
 * somebody who comes to a server that has some has come to play them, then the piece to begin with and other demos.
 */
export function suggestProjects(
  listing: readonly ListedProject[],
  recent: readonly string[],
  inTheRoom: readonly string[] = [],
): Suggestion[] {
  const order = ["Open in the room", "Continue", "Open", "Start here", "Demo"];
  const why = ({ name }: ListedProject): Suggestion["why"] => {
    if (inTheRoom.includes(name)) return "Open in the room";
    if (recent.includes(name)) return "Continue";
    if (name === ROAD[0]) return "Start here";
    return isDemo(name) ? "Demo" : "Open";
  };
  const step = ({ name }: ListedProject) => (ROAD.includes(name) ? ROAD.indexOf(name) : ROAD.length);
  return listing
    .filter(({ name, problem }) => !problem || recent.includes(name) || inTheRoom.includes(name))
    .map((project) => ({ project, why: why(project) }))
    .sort(
      (one, other) =>
        order.indexOf(one.why) - order.indexOf(other.why) ||
        inTheRoom.indexOf(one.project.name) - inTheRoom.indexOf(other.project.name) ||
        recent.indexOf(one.project.name) - recent.indexOf(other.project.name) ||
        step(one.project) - step(other.project),
    )
    .slice(0, MAX_SUGGESTIONS);
}
