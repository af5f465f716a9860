import { isCueOf } from "../../parser/nodes.ts";
import { isOnScore } from "../../score/worldCoords.ts";
import { roomTimeOf } from "../../transport/room/roomNow.ts";
import { shareStanding } from "../../transport/room/standing.ts";
import {
  endText,
  followChoice,
  handleCueTextFromAST,
  isTextRunning,
  takeAwayText,
  takenTexts,
  textRuns,
} from "./runText.ts";

const SAME_START_MS = 1000;

/** Who comes late sees the texts that run on the others' screens, at the same word, and what earlier ones have left. */
shareStanding("text", {
  tell: () => [
    ...Array.from(takenTexts, ([uid, { element, at: since }]) => ({ uid, element, since, isOver: true })),
    ...Array.from(textRuns, ([uid, { cue, element, since, choice, isByHand, event }]) => ({
      uid,
      cue,
      element,
      since,
      event,
      selectedIndex: choice?.index,
      shuffledSequence: choice?.sequence && [...choice.sequence],
      isOver: !isTextRunning(uid),
      isByHand,
    })),
  ],
  join({ uid, cue, element, since, selectedIndex = null, shuffledSequence = null, isOver, isByHand }) {
    const choice = { index: selectedIndex, sequence: shuffledSequence };
    const run = uid ? textRuns.get(uid) : undefined;
    if (uid && cue === undefined) {
      if (!run?.isByHand || run.since < since) takeAwayText(uid, element, since);
      return;
    }
    // One that starts with its score has done so here only now.
    const isBehind = run && element && isOnScore(element) && run.since - since > SAME_START_MS;
    if (run && !isBehind) followChoice(run, choice);
    else if (isCueOf(cue, "cueText"))
      void handleCueTextFromAST(cue, element, { ...choice, at: roomTimeOf(since), isOver, isByHand }, uid);
  },
  end({ uid, isByHand }) {
    if (uid && isByHand) endText(uid);
  },
});
