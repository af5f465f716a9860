import { restartFrameTime } from "../../core/frame.ts";
import { onConnect, onMessage, send } from "../../core/room.ts";
import { storage } from "../../core/storage.ts";
import { keepUnheard } from "../../core/unheard.ts";
import { geometry, getDrawnScore, onDrawnScore, scoreDrawing } from "../../state/geometry.ts";
import { onPreference } from "../../state/preferences.ts";
import { project } from "../../state/project.ts";
import { firstEdge } from "../../state/scoreDirection.ts";
import { transport } from "../../state/transport.ts";
import { scrollToPlayheadVisual } from "../../transport/jumps/placement.ts";
import { relocate, setScoreDuration } from "../../transport/jumps/relocate.ts";
import { announceJump, savePlayheadPosition } from "../../transport/playback.ts";
import { hasRoomBegun } from "../../transport/room/followRoom.ts";
import { adoptSpeed, setBaseSpeed } from "../../transport/speed/speed.ts";
import { onReopening } from "../saved/reopenScore.ts";

/**
 * How a project that opens falls in with the room: its length, its speed and its place. Alone, the page says what
 * they are; a room that is in use keeps its own, and the page follows.
 */
/** Joins the room where it is; alone, goes back to where this device left the score, else to its start. */
export function takePlace(name: string, isSwitch: boolean): void {
  restartFrameTime();
  const saved = Number.parseFloat(storage.get(`velmora_lastPos_${name}`) ?? "");
  if (hasRoomBegun()) {
    scrollToPlayheadVisual();
  } else if (!isSwitch && Number.isFinite(saved)) {
    relocate({ x: saved, cause: "restore" });
    announceJump({ source: "restore" });
  } else {
    relocate({ x: firstEdge(), cause: "restore" });
  }
}

/** What the room has yet to hear: by a link, a project often opens before there is a line to it. */
const unheard = keepUnheard<() => boolean>();

function tell(say: () => boolean): void {
  unheard.add(say, say());
}

/** Tells the room that this page goes from one project to another: what everybody has left begins anew. */
export function tellOpening(name: string, before: string, isSwitch: boolean): void {
  unheard.clear();
  tell(() => send("reset_project_state", { project: name, after: before, goesOn: !isSwitch }));
}

/** Begins with the project's own rate. A room that is in use answers with the rate it has. */
export function takeSpeed(): void {
  const { baseSpeedMultiplier: multiplier } = transport;
  adoptSpeed(multiplier);
  tell(() => send("set_speed_multiplier", { multiplier, source: "preferences" }));
}

/** Tells the room how long the score is. */
export function tellScoreMeta(): void {
  const { scrollMode, scrollReversed, scoreZoom } = geometry;
  const { scoreWidth, drawn } = getDrawnScore();
  const svg = scoreDrawing();
  if (!project.currentProject || !scoreWidth || !svg) return;
  const box = svg.getBoundingClientRect();
  send("score_meta", {
    project: project.currentProject,
    scoreWidth,
    renderedWidth: (scrollMode === "vertical" ? box.height : box.width) / (scoreZoom || 1),
    duration: transport.duration,
    reversed: scrollReversed,
    drawn: drawn ?? undefined,
  });
}

onConnect(() => {
  for (const say of unheard.all()) tell(say);
});
onReopening(savePlayheadPosition);
onDrawnScore(tellScoreMeta);
// On a new connection not before the room's first word: a room that has forgotten everything is given back its
// place by then, so that no page finds it with a project and at the start.
onMessage("sync", ({ isInitialSync }) => {
  if (isInitialSync) tellScoreMeta();
});
onPreference("duration_minutes", (minutes) => {
  setScoreDuration(minutes * 60_000);
  // While a project opens, the drawing on screen is still the last one's.
  if (project._projectLoaded) tellScoreMeta();
});
onPreference("defaultPlaybackSpeed", (speed) => {
  setBaseSpeed(speed);
});
