/*
 * Turns taps on objects into sounds here, marks for sounds heard elsewhere, and messages to the
 * room, and does the same for messages from other pages. A tap goes through the instrument to
 * start or stop, which act here and then tell the room if the object is shared. The two listeners
 * at the end act on this page alone and send nothing, so no message goes round in circles.
 */
import { randomSuffix } from "../../../common/randomSuffix.ts";
import { onMessage, send } from "../../core/room.ts";
import { serverClock } from "../../core/serverClock.ts";
import { shouldPlayOnThisClientDSL } from "../../engine/roles.ts";
import { isSounding, stopOldestSound, stopSounds, togglePause } from "../../engine/sounds.ts";
import { clickKindOf } from "../../sound/clickRules.ts";
import { isJoinedByTouch } from "../../sound/joinSounds.ts";
import { takeStartToken } from "../../sound/startToken.ts";
import { answerTaps, type Instrument } from "../../sound/taps.ts";
import { isMeantHere, targetClients } from "../../state/identity.ts";
import { project } from "../../state/project.ts";
import { hereAt, roomNow } from "../../transport/room/roomNow.ts";
import { watchPresses } from "../../ui/presses.ts";
import { isEditing } from "../editMode.ts";
import { executeTrigger } from "../triggers/playTrigger.ts";
import { type LiveObject, liveObject, onObjectShown } from "./drawObjects.ts";
import { beginElsewhere, endElsewhere, isHeardElsewhere, secondsOf } from "./heardElsewhere.ts";
import { triggerItemOf } from "./objectShape.ts";

/**
 * Outside the edit mode, an object is an instrument: a tap plays it, here and wherever else it is to be heard. The room
 * tells everybody, this page included, which knows its own words by its name.
 */
const page = randomSuffix() + randomSuffix();

/** Seconds, for an object that names no fade. */
const STOP_FADE = 0.3;

/** After so many ms, what others have begun may be over. */
const LATE_MS = 1000;

onObjectShown(({ holder, object: { id } }, scope) => {
  // The instrument is looked up afresh by id, so a tap finds the object as it is now, or none in
  // the edit mode.
  const taps = answerTaps(() => instrumentOf(id));
  watchPresses(holder, scope, taps);
  scope.add(taps.forget);
});

function instrumentOf(id: string): Instrument | null {
  const shown = liveObject(id);
  if (!shown?.cue || isEditing()) return null;
  const { cue, uid, object, body } = shown;
  if (isJoinedByTouch(cue, body)) return null;
  const add = () => void start(shown);
  return {
    kind: clickKindOf(cue),
    add,
    isSounding: () => isSounding(uid) || isHeardElsewhere(id),
    play() {
      // For a voice, togglePause comes first, and if it takes the tap nothing is begun or stopped.
      if (clickKindOf(cue) === "voice" && togglePause(uid)) return;
      // A sound that is only marked here as heard elsewhere is stopped by the next tap.
      if (isHeardElsewhere(id)) stop(shown);
      else add();
    },
    stop: () => stop(shown),
    stopOldest: () => stopOldestSound(uid, object.trigger.playback?.fadeOut ?? STOP_FADE),
  };
}

async function start({ object, body, cue, uid }: LiveObject): Promise<void> {
  const { id, scope, trigger } = object;
  // Only a shared object can be limited to the performers chosen in the list.
  const players = scope === "shared" ? targetClients() : {};
  const isHere = isMeantHere(players.targetClients);
  // Taken before the sound begins, since the wait below leaves time for this start to be
  // overtaken. In that case the room is not told of it.
  const isWanted = takeStartToken(body, uid);
  const answer = isHere ? executeTrigger(triggerItemOf(object), { element: body }) : beginElsewhere(id);
  // The trigger may end a sound instead of beginning one, and then the others are told of a stop.
  if (answer === "stopped") {
    tellStop(object);
    return;
  }
  if (scope !== "shared") return;
  // Those who do not play it themselves need not wait for what is drawn here.
  const hit = isHere && cue && shouldPlayOnThisClientDSL(cue) ? await answer : null;
  if (!isWanted()) return;
  // The file and the values picked here go along, so that the others play the same, unless the
  // object turns that off.
  const isSame = hit?.selectedFile && trigger.playback?.syncSelection !== false;
  send("audio_object_trigger", {
    project: project.currentProject ?? "",
    id,
    page,
    ...(isSame && hit),
    ...players,
    at: serverClock.serverNow(),
  });
}

/**
 * Ends the sound here, takes the mark away and tells the others, with the same fade.
 */
function stop({ object, uid }: LiveObject): void {
  const fade = fadeOf(object);
  stopSounds(uid, fade);
  endElsewhere(object.id);
  tellStop(object);
}

/**
 * For a synth its release comes first, then the playback's fade, then the usual one. A 0 counts as
 * given: a release of 0 stays 0.
 */
function fadeOf({ trigger: { type, playback, synth } }: LiveObject["object"]): number {
  const fade = playback?.fadeOut ?? STOP_FADE;
  return type === "synth" ? (synth?.env?.r ?? fade) : fade;
}

function tellStop(object: LiveObject["object"]): void {
  if (object.scope !== "shared") return;
  send("audio_object_stop", {
    project: project.currentProject ?? "",
    id: object.id,
    page,
    fadeOut: fadeOf(object),
    ...targetClients(),
  });
}

onMessage("audio_object_trigger", (message) => {
  const { project: where, id, page: from, targetClients: players, at } = message;
  const { selectedFile, amp, pan, speed } = message;
  // A message for another project, or one that this page sent itself, finds no object and is
  // dropped. The page has already played its own.
  const shown = where === project.currentProject && from !== page ? liveObject(id) : undefined;
  if (!shown?.cue) return;
  const { cue, body, uid } = shown;
  // A null in the message becomes undefined, which means not given.
  const theirs = {
    syncedFile: selectedFile ?? undefined,
    syncedAmp: amp ?? undefined,
    syncedPan: pan ?? undefined,
    syncedSpeed: speed ?? undefined,
  };
  // Plays the sound if this performer is among those meant and the cue is for this client;
  // otherwise only marks it as heard elsewhere.
  const begin = () => {
    if (isMeantHere(players) && shouldPlayOnThisClientDSL(cue)) {
      endElsewhere(id);
      executeTrigger(triggerItemOf(shown.object), { element: body, theirs });
    } else void beginElsewhere(id, theirs);
  };
  // A message that bears no time counts as punctual.
  const lateMs = typeof at === "number" ? roomNow() - hereAt(at) : 0;
  if (lateMs < LATE_MS) {
    begin();
    return;
  }
  // A device has slept, or its line has stalled. What is over elsewhere is not begun here.
  const isWanted = takeStartToken(body, uid);
  // At 2500 ms late, a sound of 4 seconds is still begun and one of 2 seconds is not. The token is
  // asked after the length is known, as the start may have been overtaken meanwhile.
  void secondsOf(cue, theirs).then((seconds) => {
    if (seconds * 1000 > lateMs && isWanted()) begin();
  });
});

onMessage("audio_object_stop", ({ project: where, id, page: from, fadeOut }) => {
  const shown = where === project.currentProject && from !== page ? liveObject(id) : undefined;
  if (!shown) return;
  // The fade comes from the sender, or is the usual one if the message names none.
  stopSounds(shown.uid, fadeOut ?? STOP_FADE);
  endElsewhere(id);
});
