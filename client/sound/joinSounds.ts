import { onMessage } from "../core/room.ts";
import { joinOpenRegions, onRegionBegin, onRegionEnd, onRegionJoined } from "../engine/checkCueTriggers.ts";
import { isPlayheadAt } from "../engine/cueEdges.ts";
import { cueUid } from "../engine/cueUid.ts";
import { fireCue, isAllowed } from "../engine/fireCue.ts";
import { secondsInside, sharedMomentOf } from "../engine/meetingTime.ts";
import { isStoppedOnTheWay } from "../engine/passedStops.ts";
import { isSounding } from "../engine/sounds.ts";
import { onStopped } from "../engine/stopCue.ts";
import { hasNotBegun } from "../engine/waitingCues.ts";
import type { CueAst } from "../parser/ast.ts";
import { cueParameter } from "../parser/cueParameter.ts";
import { CUE_KINDS } from "../parser/kinds/cueKinds.ts";
import { isRendered } from "../score/isRendered.ts";
import { type CueEntry, cueState } from "../state/cueState.ts";
import { transport } from "../state/transport.ts";
import { onRelocate } from "../transport/jumps/relocate.ts";
import { ownTimeOf } from "../transport/room/roomNow.ts";
import { shareStanding } from "../transport/room/standing.ts";
import { onAudioFileForgotten } from "./buffers/audioFiles.ts";
import { Tape } from "./buffers/tape.ts";
import { isAudioAwake } from "./graph/audioContext.ts";
import { onSoundBack, onSoundTaken } from "./graph/returns.ts";
import { endSound, onSoundCut, outlastsShape } from "./soundEnd.ts";
import { AudioVoice } from "./voices/audioVoice.ts";
import { activeAudioCues } from "./voices/voices.ts";

/** Whether a press is the touch that lets the page sound: then the performer joins what is under way, and plays nothing. */
export function isJoinedByTouch(cue: CueAst, element: Element): boolean {
  return !isAudioAwake() && transport.isPlaying && isPlayheadAt(element, cue.type) === true;
}

/** Whether others can join in with this kind of sound: what a pool's hit has drawn is known to the other pages alone. */
const isJoined = ({ type }: CueAst) => CUE_KINDS[type].sounds === true && type !== "cueAudioPool";

/** Since when the playhead is inside the region of a sound. */
interface Visit {
  /** In ms of this page's clock: a sound goes on while the score rests. */
  readonly since: number;
  /** Nobody hears it: its condition was not met as it was to begin, or a stop has ended it. */
  readonly isOver: boolean;
  /** Whether it sounded when the device last took this page's sound away. */
  readonly wasHeard?: boolean;
}

const visits = new Map<CueEntry, Visit>();

/** Seconds by which nobody hears that a long sound is elsewhere. */
const UNHEARD = 0.3;
/** Seconds in which a voice gives way to the one that is where the others are. */
const GIVING_WAY = 0.15;

const secondsSince = ({ since }: Visit) => (performance.now() - since) / 1000;

function join(entry: CueEntry): void {
  const { ast, element } = entry;
  const visit = visits.get(entry) ??
    goOnFromFormer(entry) ?? {
      since: performance.now() - secondsInside(entry) * 1000,
      isOver: !isAllowed(ast) || isStoppedOnTheWay(entry),
    };
  visits.set(entry, visit);
  if (!visit.isOver && visit.wasHeard !== false && !isSounding(cueUid(ast, element)))
    void fireCue(ast, { element, missed: secondsSince(visit) });
}

/** A cue that is read anew stands where it stood before: what has been ended of it stays silent. */
function goOnFromFormer(entry: CueEntry): Visit | null {
  const former = formerOf(entry.element, cueUid(entry.ast, entry.element));
  if (!former) return null;
  const visit = visits.get(former)!;
  visits.delete(former);
  const isOver = visit.isOver || (isAudioAwake() && !isHeardOrAwaited(entry));
  return { ...visit, isOver };
}

/** The cue with this uid that the element has had until now. Where the whole score closes, its cues are all there still. */
function formerOf(element: Element, uid: string): CueEntry | undefined {
  return [...visits.keys()].find(
    (entry) =>
      entry.element === element && cueUid(entry.ast, element) === uid && !cueState.cues.includes(entry),
  );
}

/** Whether a cue sounds, or is still to: its delay may be over only once the playhead has left its shape. */
const isHeardOrAwaited = ({ ast, element }: CueEntry) =>
  isSounding(cueUid(ast, element)) || hasNotBegun(ast, element);

const isInside = ({ ast, element }: CueEntry) => isPlayheadAt(element, ast.type) === true;

/** What goes on for the others, and no playhead leads to it: the score rests, or has left the shape. */
function joinUnmetSounds(): void {
  if (!isAudioAwake()) return;
  for (const entry of visits.keys())
    if (isInside(entry) ? !transport.isPlaying : outlastsShape(entry.ast)) join(entry);
}

onRegionBegin((entry) => {
  if (!isJoined(entry.ast)) return;
  visits.set(entry, {
    since: ownTimeOf(sharedMomentOf(entry.element)),
    isOver: !isAllowed(entry.ast),
  });
});
// Whoever comes late, jumps into the middle of a long sound, or may sound only now, hears it from where it would be.
onRegionJoined((entry) => {
  if (isJoined(entry.ast)) join(entry);
});
function endVisits(uid: string | null): void {
  for (const [entry, visit] of visits)
    if (uid === null || uid === cueUid(entry.ast, entry.element))
      visits.set(entry, { ...visit, isOver: true });
}

onStopped(endVisits);
onMessage("kill_audio", () => endVisits(null));
onRegionEnd((entry) => {
  if (!outlastsShape(entry.ast)) visits.delete(entry);
});
onRelocate(() => visits.clear());
/** Whether this page had sound, and lost it. Else what it plays begins just now. */
let wasTaken = false;

onSoundTaken(() => {
  wasTaken = true;
  for (const [entry, visit] of visits)
    visits.set(entry, { ...visit, wasHeard: isSounding(cueUid(entry.ast, entry.element)) });
});
onSoundBack((seconds) => {
  // What has stood still goes on where the others are, and so does what has begun on a muted page.
  if (seconds > UNHEARD)
    for (const [{ ast, element }, { wasHeard }] of visits)
      if (wasHeard ?? wasTaken) endSound(ast, element, GIVING_WAY);
  wasTaken = false;
  joinOpenRegions();
  joinUnmetSounds();
});

// A composer who saves another level for a long sound, or another group around it, hears the rest of it so.
onSoundCut(({ uid, element }) => {
  const isCalledSo = ({ ast, element: own }: CueEntry) => isJoined(ast) && cueUid(ast, own) === uid;
  const former = formerOf(element, uid);
  if (!former) return;
  const visit = visits.get(former)!;
  visits.delete(former);
  const heir = cueState.cues.find(
    (entry) => isCalledSo(entry) && !visits.has(entry) && isInside(entry) && isRendered(entry.element),
  );
  if (!heir) return;
  visits.set(heir, visit);
  join(heir);
});

// A tape is read while it plays: once it is written again, the rest of the old one is nowhere.
onAudioFileForgotten((file) => {
  if (!transport.isPlaying) return;
  for (const [entry] of [...visits]) {
    const voice = activeAudioCues.get(cueUid(entry.ast, entry.element));
    if (!(voice instanceof AudioVoice) || voice.filename !== file || !(voice._live.buf instanceof Tape))
      continue;
    endSound(entry.ast, entry.element, GIVING_WAY);
    join(entry);
  }
});

// Where the playhead stands does not tell whether the score has rested within a sound, or that this was stopped.
shareStanding("sound", {
  tell: () =>
    [...visits].flatMap(([entry, visit]) => {
      const { ast, element } = entry;
      const { since, isOver } = visit;
      const uid = cueUid(ast, element);
      // A page that was still inside as it came may hear what a stop has ended here.
      if (!isInside(entry) && isAudioAwake() && !isHeardOrAwaited(entry) && !isOver) return [];
      const isAsExpected = isInside(entry) && Math.abs(secondsSince(visit) - secondsInside(entry)) < UNHEARD;
      const isCertain = isAsExpected && !isOver && cueParameter(ast, "if") === undefined;
      return isCertain ? [] : { element, uid, since, isOver };
    }),
  join({ element, uid = "", since, isOver = false }) {
    const entry = cueState.cues.find(
      ({ ast, element: own }) => own === element && isJoined(ast) && cueUid(ast, own) === uid,
    );
    if (!entry) return;
    const known = visits.get(entry);
    const isHere = known?.isOver === isOver && Math.abs(known.since - since) < UNHEARD * 1000;
    if (isHere && isHeardOrAwaited(entry) !== isOver) return;
    visits.set(entry, { since, isOver });
    // Its file may be on its way.
    if (isOver || isHeardOrAwaited(entry)) endSound(entry.ast, entry.element, GIVING_WAY);
    if (isAudioAwake() && (isInside(entry) || outlastsShape(entry.ast))) join(entry);
  },
});
