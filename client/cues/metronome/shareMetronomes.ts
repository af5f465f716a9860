import { leadership } from "../../animation/leadership.ts";
import { onMessage, send } from "../../core/room.ts";
import { callOff, runAfter, type Timer } from "../../core/runAfter.ts";
import { serverClock } from "../../core/serverClock.ts";
import type { CueOf } from "../../parser/ast.ts";
import { onPanic } from "../../sound/panic.ts";
import { cueState } from "../../state/cueState.ts";
import { project } from "../../state/project.ts";
import { onProject } from "../../state/projectLife.ts";
import { onRelocate } from "../../transport/jumps/relocate.ts";
import { hereAt } from "../../transport/room/roomNow.ts";
import type { RunningMetronome } from "./runningMetronome.ts";

/** What a page must know to beat with the others. Instants of the room's clock. */
export interface SharedBeat {
  readonly origin: number;
  readonly endsAt: number | null;
}

interface Hands {
  start(cue: CueOf<"cueMetronome">, element: Element, shared: SharedBeat): void;
  stop(uid: string): void;
}

/** Nearer than this, two clocks cannot tell who is right. */
const SAME_BEAT_MS = 3;
/** One that has begun anew has other beats than these. */
const SAME_START_MS = 100;
/** What begins while a page asks may lie behind its playhead already, and is told a little later. */
const TAKING_UP_MS = 3000;
/** By then, the page that leads has spoken. */
const NEXT_TURN_MS = 400;
const SPREAD_MS = 200;

/**
 * All pages find the same beats by themselves. But whoever comes late, or slept, has not met the cues, and a page that
 * had just been taken elsewhere may have been wrong about the time. So one page says which metronomes run, and where:
 * the one that leads, or another when that is silent. The answer has this page speak in its turn.
 */
export function shareMetronomes(
  running: ReadonlyMap<string, RunningMetronome>,
  { start, stop }: Hands,
): (afterMs?: number) => void {
  let takesUpUntil = Number.NEGATIVE_INFINITY;
  /** They ran before this page asked. Unless the room has them, it has missed their end. */
  let doubtful: ReadonlySet<RunningMetronome> = new Set();
  /** By uid, what a panic has silenced here. Others may still have it, but here it stays silent until it is met again. */
  let silenced: ReadonlyMap<string, Pick<RunningMetronome, "cue" | "origin">> = new Map();
  let turn: Timer | undefined;

  function ask(): void {
    const { currentProject } = project;
    if (!currentProject || !send("metro_request", { project: currentProject })) return;
    takesUpUntil = performance.now() + TAKING_UP_MS;
    doubtful = new Set([...running.values()].filter(({ cue }) => cue !== null));
  }

  /** This page has all that the room has. */
  const isSure = () => silenced.size === 0 && performance.now() > takesUpUntil;

  function tellInTurn(afterMs = 0): void {
    if (isSure() && leadership.isLeader()) {
      runAfter(afterMs, tell);
      return;
    }
    callOff(turn);
    turn = runAfter(afterMs + (isSure() ? 1 : 2) * NEXT_TURN_MS + Math.random() * SPREAD_MS, tell);
  }

  function tell(): void {
    const { currentProject } = project;
    if (!currentProject || !serverClock.isReady()) return;
    const metronomes = [...running].flatMap(([uid, { cue, origin, endsAt }]) =>
      cue === null ? [] : [[uid, { cue, origin, endsAt }] as const],
    );
    send("metro_sync", {
      project: currentProject,
      isPartial: !isSure(),
      metronomes: Object.fromEntries(metronomes),
    });
  }

  function isSilenced(uid: string, key: string, origin: number): boolean {
    const known = silenced.get(uid);
    return known?.cue === key && Math.abs(known.origin - origin) < SAME_START_MS;
  }

  onProject("playable", () => {
    silenced = new Map();
    ask();
  });
  onRelocate(({ cause }) => {
    if (cause === "room clock") ask();
    if (cause === "rewind") silenced = new Map();
  });
  onPanic(() => {
    silenced = new Map([...silenced, ...running]);
  });
  onMessage("metro_request", () => tellInTurn());
  onMessage("metro_sync", ({ metronomes, isPartial = false }) => {
    callOff(turn);
    for (const [uid, metronome] of [...running])
      if (!isPartial && doubtful.has(metronome) && !metronomes[uid]) stop(uid);
    for (const [uid, { cue: key, origin, endsAt = null }] of Object.entries(metronomes)) {
      const known = running.get(uid);
      const shared = { origin: hereAt(origin), endsAt: endsAt && hereAt(endsAt) };
      if (known?.cue === key) {
        if (Math.abs(known.origin - shared.origin) > SAME_BEAT_MS) known.join(shared.origin);
      } else if (performance.now() < takesUpUntil && (!known || doubtful.has(known))) {
        const entry = cueState.cues.find((cue) => cue.key === key);
        if (entry?.ast.type === "cueMetronome" && !isSilenced(uid, key, shared.origin))
          start(entry.ast, entry.element, shared);
      }
    }
    doubtful = new Set();
  });
  return tellInTurn;
}
