import type { Scope } from "../core/scope.ts";
import type { CueAst } from "../parser/ast.ts";
import { CUE_KINDS } from "../parser/kinds/cueKinds.ts";
import { ownWay } from "../transport/jumps/ownWay.ts";
import { cueUid } from "./cueUid.ts";
import { behaviourOf } from "./defineCue.ts";
import { onSoundsStopped } from "./sounds.ts";
import { onStopped } from "./stopCue.ts";

/** Cues whose `tdelay:` is not over. Whatever would have ended one that had begun calls it off. */
interface Waiting {
  readonly cue: CueAst;
  readonly element: Element | null;
  readonly scope: Scope;
}

const waiting = new Set<Waiting>();

/** Lasts for as long as the cue is still to come. */
export function awaitCue(cue: CueAst, element: Element | null): Scope {
  const scope = ownWay().child();
  const known = { cue, element, scope };
  waiting.add(known);
  scope.add(() => waiting.delete(known));
  return scope;
}

export function callOffCue(cue: CueAst): void {
  callOff((known) => known.cue === cue);
}

function callOff(isMeant: (known: Waiting) => boolean): void {
  for (const known of [...waiting]) if (isMeant(known)) known.scope.dispose();
}

const isCalledSo = ({ cue, element }: Waiting, uid: string | null) =>
  uid === null || cueUid(cue, element) === uid;

onSoundsStopped((uid) =>
  callOff((known) => CUE_KINDS[known.cue.type]?.sounds === true && isCalledSo(known, uid)),
);
onStopped((uid) =>
  callOff((known) => behaviourOf(known.cue.type)?.stop !== undefined && isCalledSo(known, uid)),
);
