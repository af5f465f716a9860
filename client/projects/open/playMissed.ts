import { type DrawnScore, sameShapes } from "../../../common/drawnScore.ts";
import { tabStorage } from "../../core/storage.ts";
import { projectLoaded } from "../../state/afterLoad.ts";
import { getMeasuredScore, referenceWidth } from "../../state/geometry.ts";
import { identity } from "../../state/identity.ts";
import { project } from "../../state/project.ts";
import { transport } from "../../state/transport.ts";
import { playMissedFrom } from "../../transport/advance.ts";
import { setPlaying } from "../../transport/playState.ts";
import { roomPosition } from "../../transport/room/roomClock.ts";
import { onReopening } from "../saved/reopenScore.ts";

/**
 * All screens open a saved score at once, and none fires what the playhead meets meanwhile. So each plays that as soon as
 * its drawing is there, late but in order.
 */
const KEY = "velmora_leftOff";
/** Score time by which a room that has only played on may be further than this page reckons. */
const LEEWAY_MS = 500;
/** Among others, nothing older: what a page tells later than this, the server takes for another event. */
const OLDEST_MS = 1800;

interface LeftOff {
  readonly name: string | undefined;
  /** World units. */
  readonly x: number;
  readonly drawn: DrawnScore;
  /** In ms since the epoch. */
  readonly at: number;
}

/** Notes where this page leaves off, also for its successor: the whole page may be loaded anew. */
function leaveOff(): void {
  const { isPlaying, playheadX } = transport;
  const left: LeftOff = {
    name: project.currentProject,
    x: playheadX,
    drawn: getMeasuredScore(),
    at: Date.now(),
  };
  tabStorage.set(KEY, isPlaying ? JSON.stringify(left) : null);
}

function goOn(): void {
  const kept = tabStorage.get(KEY);
  const room = roomPosition(performance.now());
  if (!kept) return;
  tabStorage.set(KEY, null);
  const left: LeftOff = JSON.parse(kept);
  if (left.name !== project.currentProject || room === null) return;
  const x = sameShapes(left.x, left.drawn, getMeasuredScore());
  const scoreMs = (Date.now() - left.at) * transport.speedMultiplier;
  const roomMs = ((room - x) / referenceWidth()) * transport.duration;
  // Else somebody has taken the room elsewhere meanwhile.
  if (Math.abs(roomMs) > Math.abs(scoreMs) + LEEWAY_MS) return;
  setPlaying(true, "room");
  const oldestMs = identity.clients.length > 1 ? OLDEST_MS * Math.abs(transport.speedMultiplier) : Infinity;
  const share = Math.min(1, oldestMs / Math.abs(roomMs));
  void playMissedFrom(room - (room - x) * share, scoreMs * share);
}

onReopening(leaveOff);
projectLoaded.on(goOn);
