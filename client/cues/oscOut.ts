import { animationUid } from "../animation/animationUid.ts";
import { sendOSC } from "../control/oscOutput.ts";
import { bindParam } from "../control/paramBinding.ts";
import { defineCue } from "../engine/defineCue.ts";
import type { CueArg } from "../parser/ast.ts";
import { lastOfEach } from "../parser/cueParameter.ts";
import { scopeOf } from "../state/cueScope.ts";

/** Parameters that are no values to send. */
const RESERVED: ReadonlySet<string> = new Set(["addr", "uid"]);

/**
 * `oscOut(addr:/fx, cutoff:follow(hand.y, 200, 4000), q:2)` sends all its values whenever one of them changes. A value
 * that comes again is no change: a controller that repeats what it hears would never be silent.
 */
function handleOscOutCue(element: Element, args: readonly CueArg[]): void {
  const addr = args.find(({ type }) => type === "addr")?.value;
  if (addr === undefined || String(addr).trim() === "") {
    console.error("[oscOut] addr missing", element);
    return;
  }
  const uid = animationUid(element, "oscOut", lastOfEach(args));
  const sources = args.filter(({ type }) => !RESERVED.has(type));
  const values = sources.map(() => 0);
  let isComplete = false;
  let isDue = false;
  let told: readonly number[] | null = null;
  const tell = () => {
    isDue = true;
    // Compared in single precision, in which OSC sends them: outside software may send them back.
    const isNews = values.some((value, index) => Math.fround(value) !== told?.[index]);
    if (!isComplete || !isNews) return;
    told = values.map(Math.fround);
    sendOSC({ type: "osc_value", addr: String(addr), args: [...values], timestamp: Date.now() });
  };
  for (const [index, { type, value }] of sources.entries()) {
    const follow = (now: number) => {
      values[index] = now;
      tell();
    };
    const binding = bindParam(value, follow, { owner: `oscOut:${uid}:${type}` });
    values[index] = binding.value;
    scopeOf(element).add(binding.unbind);
  }
  // Sources that have spoken already count as one change: none of the others has been 0 meanwhile.
  isComplete = true;
  if (isDue) tell();
}

defineCue("cueOscOut", {
  found({ element, cue }) {
    handleOscOutCue(element, cue.args);
    return "taken";
  },
});
