import { isCueOf } from "../../parser/nodes.ts";
import { onNoWay } from "../../transport/jumps/ownWay.ts";
import { roomTimeOf } from "../../transport/room/roomNow.ts";
import { shareStanding } from "../../transport/room/standing.ts";
import { followChoice, handleCueTextFromAST, isTextRunning, textRuns } from "./runText.ts";

/** Who comes late sees the texts that run on the others' screens, at the same word, and what earlier ones have left. */
shareStanding("text", {
  tell: () =>
    [...textRuns].map(([uid, { cue, element, since, choice, isByHand }]) => ({
      uid,
      cue,
      element,
      since,
      selectedIndex: choice?.index,
      shuffledSequence: choice?.sequence && [...choice.sequence],
      isOver: !isTextRunning(uid),
      isByHand,
    })),
  join({ uid, cue, element, since, selectedIndex = null, shuffledSequence = null, isOver, isByHand }) {
    const choice = { index: selectedIndex, sequence: shuffledSequence };
    const run = uid ? textRuns.get(uid) : undefined;
    if (run) followChoice(run, choice);
    else if (isCueOf(cue, "cueText"))
      void onNoWay(() =>
        handleCueTextFromAST(cue, element, { ...choice, at: roomTimeOf(since), isOver, isByHand }, uid),
      );
  },
});
