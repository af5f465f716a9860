import { leadership } from "../../animation/leadership.ts";
import { onMessage, send } from "../../core/room.ts";
import type { CueOf } from "../../parser/ast.ts";
import { cueState } from "../../state/cueState.ts";
import { project } from "../../state/project.ts";
import { onProject } from "../../state/projectLife.ts";
import { hereAt } from "../../transport/roomNow.ts";
import { serverClock } from "../../transport/serverClock.ts";
import type { RunningMetronome } from "./runningMetronome.ts";

/** What a page must know to beat with the others. Instants of the room's clock. */
export interface SharedBeat {
  readonly origin: number;
  readonly endsAt: number | null;
}

/** Nearer than this, two clocks cannot tell who is right. */
const SAME_BEAT_MS = 3;

let isNew = false;

/**
 * All pages find the same beats by themselves. But whoever comes later has not met the cues, and a page that had just
 * been taken elsewhere may have been wrong about the time: so the page that leads says which metronomes run, and where.
 */
export function shareMetronomes(
  running: ReadonlyMap<string, RunningMetronome>,
  start: (cue: CueOf<"cueMetronome">, element: Element, shared: SharedBeat) => void,
): void {
  onProject("playable", () => {
    isNew = send("metro_request", { project: project.currentProject ?? "" });
  });
  onMessage("metro_request", () => tellMetronomes(running));
  onMessage("metro_sync", ({ metronomes }) => {
    for (const [uid, { cue: key, origin, endsAt = null }] of Object.entries(metronomes)) {
      const known = running.get(uid);
      const shared = { origin: hereAt(origin), endsAt: endsAt && hereAt(endsAt) };
      if (known?.cue === key) {
        if (Math.abs(known.origin - shared.origin) > SAME_BEAT_MS) known.join(shared.origin);
      } else if (isNew && !known) {
        const entry = cueState.cues.find((cue) => cue.key === key);
        if (entry?.ast.type === "cueMetronome") start(entry.ast, entry.element, shared);
      }
    }
    isNew = false;
  });
}

/** For the page that leads; others have nothing to say. */
export function tellMetronomes(running: ReadonlyMap<string, RunningMetronome>): void {
  if (!leadership.isLeader() || !serverClock.isReady()) return;
  const metronomes = [...running].flatMap(([uid, { cue, origin, endsAt }]) =>
    cue === null ? [] : [[uid, { cue, origin, endsAt }] as const],
  );
  send("metro_sync", { project: project.currentProject ?? "", metronomes: Object.fromEntries(metronomes) });
}
