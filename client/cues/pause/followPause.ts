import type { Message } from "../../../common/messages.ts";
import { onMessage, send } from "../../core/room.ts";
import { checkCueTriggers } from "../../engine/checkCueTriggers.ts";
import { whatFollows } from "../../engine/cueNext.ts";
import { onProject } from "../../state/followedProject.ts";
import { transport } from "../../state/transport.ts";
import { leadsOn } from "../../transport/jumps/eventIdentity.ts";
import { setMusicalPause } from "../../transport/playState.ts";
import { echoGuard } from "../../transport/room/echoGuard.ts";
import { standWithRoom } from "../../transport/room/followRoom.ts";
import { onRemind } from "../../transport/room/remindRoom.ts";
import { showCountdown, showRest, writeSeconds } from "./countdownBox.ts";
import {
  endPause,
  goOnAfterPause,
  goOnUnderPages,
  handlePauseCue,
  noteRemaining,
  tellPauseAgain,
} from "./pauseCue.ts";

function followPause({ duration, playheadX, count = true, next }: Message<"cue_pause">): void {
  echoGuard.onRoomPlaying(false);
  leadsOn();
  if (transport.isMusicalPause) return;
  handlePauseCue({ dur: (duration ?? 0) / 1000, count, next: next ?? null }, { receivedFromServer: true });
  stand(playheadX);
}

/** Goes to where the room stands. What lies on the way is met now, the pause's own cue among it. */
function stand(playheadX: number | undefined): void {
  standWithRoom(playheadX);
  checkCueTriggers();
}

function followTick({ secondsRemaining, count = true }: Message<"pause_tick">): void {
  if (secondsRemaining === undefined || transport.isPlaying) return;
  noteRemaining(secondsRemaining * 1000, count);
  if (transport.isMusicalPause) {
    if (count) writeSeconds(String(secondsRemaining));
    return;
  }
  // This page has joined the room in the middle of a pause.
  setMusicalPause(true);
  if (count) showCountdown(secondsRemaining);
  else showRest();
}

function followResume({ playheadX, next }: Message<"resume_after_pause">): void {
  standWithRoom(playheadX);
  // Somebody has ended it, and the room has said so first.
  const isSkipped = !transport.isMusicalPause;
  goOnAfterPause(whatFollows(next), isSkipped ? "room" : "pause cue");
}

/** Ends a pause that somebody has skipped, or that has run to its end under pages. */
function followEnd({ next }: Message<"dismiss_pause_countdown">): void {
  endPause();
  if (next) goOnUnderPages(whatFollows(next));
}

onRemind(tellPauseAgain);
onProject("another", endPause);
onMessage("cue_pause", followPause);
onMessage("pause_tick", followTick);
onMessage("resume_after_pause", followResume);
onMessage("dismiss_pause_countdown", followEnd);
onMessage("cuePause", ({ duration, playheadX, next = null }) => {
  handlePauseCue({ dur: (duration ?? 0) / 1000, next }, { receivedFromServer: true });
  stand(playheadX);
  send("cuePause_ack", { playheadX: transport.playheadX, elapsedTime: transport.elapsedTime });
});
