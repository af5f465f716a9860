import { asTold, happening } from "../core/happening.ts";
import { onMessage, send } from "../core/room.ts";
import type { CueAst } from "../parser/ast.ts";
import { CUE_KINDS } from "../parser/kinds/cueKinds.ts";
import { cueAt, sourceOf } from "../parser/parseCue.ts";
import { elementOfName, nameForAll } from "../score/sharedElement.ts";
import { isScoreView } from "../state/view.ts";
import { roomNow } from "../transport/room/roomNow.ts";
import { asOf } from "../transport/room/tellRoom.ts";
import { dispatchCue } from "./dispatchCue.ts";

/** What a performer starts on the score, or ends there, happens on all screens. */
export function tellFiredByHand(cue: CueAst, element: Element | null): void {
  const source = CUE_KINDS[cue.type]?.isForAll && sourceOf(cue);
  const name = element && nameForAll(element);
  // What only this page has, the others cannot change.
  if (!source || (element && !name)) return;
  send("cue_by_hand", { ...source, element: name, at: roomNow(), event: happening().event ?? undefined });
}

/** What a hand has fired elsewhere: its condition was met there, and its delay is over. */
onMessage("cue_by_hand", ({ text, depth, element: name, at = null }) => {
  const element = name ? elementOfName(name) : null;
  const cue = cueAt({ text, depth });
  if (!isScoreView() || !cue || (name && !element)) return;
  asOf(at, () => asTold(() => dispatchCue(cue, { element })));
});
