import type { Message } from "../../../common/messages.ts";
import { during } from "../../core/happening.ts";
import { makeListeners } from "../../core/listeners.ts";
import { isTransportIsolated, onConnect, onMessage, send } from "../../core/room.ts";
import { callOff, runAfter, runWithin, type Timer } from "../../core/runAfter.ts";
import { elementOfName, nameForAll } from "../../score/sharedElement.ts";
import { isOnTrial } from "../../state/cueEditor.ts";
import { onProject, pieceScope } from "../../state/followedProject.ts";
import { project } from "../../state/project.ts";
import { onRelocate } from "../jumps/relocate.ts";
import { isAwake } from "../pages/mountPage.ts";
import { hereAt, ownTimeOf, roomTimeOf } from "./roomNow.ts";

/**
 * What cues leave on the screens for long, such as a text, a stopwatch, a film or a pin. Who comes late, reloads or has
 * slept has not met them, and asks: one of the others says what stands there, and since when. It is put into its place
 * and is no event.
 */
type Told = Message<"standing_cues">["cues"][number];

export interface Standing extends Omit<Told, "kind" | "element" | "since"> {
  readonly element: Element | null;
  /** When it began, in ms of this page's clock. */
  readonly since: number;
}

interface Hands {
  /** What stands here, and would still stand on the screen of somebody who comes now. */
  tell(): readonly Standing[];
  /** Shows it as it looks by now. What this page has already is left alone. */
  join(standing: Standing): void;
  /** A hand elsewhere has ended it while this page was cut off. */
  end?(standing: Standing): void;
}

/** The answers come within this time. */
const PATIENCE_MS = 4000;
/** One who has just come itself leaves the answer to the others. */
const NEWCOMERS_TURN_MS = 2000;
const SPREAD_MS = 200;
const LOOK_AGAIN_MS = 500;
/** The room speaks four times a second: who has not heard it for longer was cut off. */
const LONGEST_SILENCE_MS = 1000;

const kinds = new Map<string, Hands>();
/** When this page has asked the others, as long as it waits for their answer. */
let askedAt = Number.NEGATIVE_INFINITY;
/** Runs until this page answers somebody who has asked, unless another one does so earlier. */
let turn: Timer | undefined;
/** When the room last spoke on the line before this one; null once all is known that has happened since. */
let cutOffAt: number | null = null;
let heardAt = performance.now();

const answers = makeListeners("[standing] What this page alone has stays:");

/** Called as the others, who have been there all the time, are about to say what stands. Where nobody else is, never. */
export const onAnswer = answers.add;

export function shareStanding(kind: string, hands: Hands): void {
  kinds.set(kind, hands);
}

const isWaiting = () => performance.now() - askedAt < PATIENCE_MS;

function ask(): void {
  const { currentProject } = project;
  if (currentProject && send("standing_request", { project: currentProject })) askedAt = performance.now();
}

function leaveTurn(): void {
  callOff(turn);
  turn = undefined;
}

function tell(): void {
  leaveTurn();
  const { currentProject, _projectLoaded } = project;
  if (!currentProject || !_projectLoaded) return;
  const cues = [...kinds].flatMap(([kind, hands]) =>
    hands
      .tell()
      .filter(({ element }) => !element || !isOnTrial(element))
      .map(({ element, since, ...standing }) => ({
        kind,
        element: element && nameForAll(element),
        since: roomTimeOf(since),
        ...standing,
      })),
  );
  send("standing_cues", { project: currentProject, cues });
}

function join(told: Told, until: number): void {
  const { kind, element: name, since, ...standing } = told;
  const element = name ? elementOfName(name) : null;
  if (name && !(element && isAwake(element))) {
    // It may stand on a page that the room shows, and that is here a moment later.
    if (performance.now() < until) runWithin(pieceScope(), LOOK_AGAIN_MS, () => join(told, until));
    return;
  }
  try {
    joinAs(kinds.get(kind), { ...standing, element, since: ownTimeOf(hereAt(since)) });
  } catch (error) {
    console.error(`[standing] A ${kind} of the others is not shown:`, error);
  }
}

/** Shows what stands elsewhere. What follows from it belongs to what has begun it, as on all screens. */
function joinAs(hands: Hands | undefined, standing: Standing): void {
  during({ event: standing.event ?? null }, () => hands?.join(standing));
}

/**
 * Keeps what cues have left on this screen, while some are read anew. The answer puts it there again for their elements, as
 * for somebody who comes now. One that was drawn in another group meanwhile is known by its name.
 */
export function keepStanding(): (elements: ReadonlySet<Element>) => void {
  const kept = [...kinds.values()].flatMap((hands) =>
    hands.tell().flatMap(({ element, ...standing }) => {
      const name = element && nameForAll(element);
      return name
        ? { hands, before: element, name, cues: element.getAttribute("data-velmora"), standing }
        : [];
    }),
  );
  return (elements) => {
    for (const { hands, before, name, cues, standing } of kept) {
      // The save may have given it another name.
      const element = before.isConnected ? before : elementOfName(name);
      if (element && elements.has(element) && element.getAttribute("data-velmora") === cues)
        joinAs(hands, { ...standing, element });
    }
  };
}

/** Ends what had begun before the line was lost, and stands here alone. Others who come back as well know no better. */
function endWhatIsGone(cues: readonly Told[]): void {
  const lostAt = cutOffAt;
  cutOffAt = null;
  if (lostAt === null || performance.now() - askedAt > NEWCOMERS_TURN_MS) return;
  for (const [kind, { tell, end }] of kinds) {
    if (!end) continue;
    const there = new Set(cues.filter((cue) => cue.kind === kind).map(({ uid }) => uid));
    for (const standing of tell()) if (standing.since < lostAt && !there.has(standing.uid)) end(standing);
  }
}

onProject("playable", ask);
onMessage("sync", () => {
  // The page has slept.
  if (performance.now() - heardAt > LONGEST_SILENCE_MS) cutOffAt ??= heardAt;
  heardAt = performance.now();
});
onConnect(() => {
  if (!project._projectLoaded) return;
  cutOffAt ??= heardAt;
  ask();
});
onRelocate(({ cause }) => {
  if (cause === "room clock") ask();
});
onMessage("standing_request", () => {
  leaveTurn();
  // Elsewhere in the score, other things stand.
  if (isTransportIsolated()) return;
  turn = runAfter((isWaiting() ? NEWCOMERS_TURN_MS : 0) + Math.random() * SPREAD_MS, tell);
});
onMessage("standing_cues", ({ cues }) => {
  leaveTurn();
  if (!isWaiting()) return;
  if (performance.now() - askedAt <= NEWCOMERS_TURN_MS) answers.tell();
  endWhatIsGone(cues);
  askedAt = Number.NEGATIVE_INFINITY;
  for (const standing of cues) join(standing, performance.now() + PATIENCE_MS);
});
// Two who reload one after the other: the first one has only this page to learn it from.
addEventListener("pagehide", () => turn && tell());
