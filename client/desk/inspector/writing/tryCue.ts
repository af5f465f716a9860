import { allAnimations } from "../../../animation/registry.ts";
import { cueTextOf } from "../../../engine/cueText.ts";
import { dispatchCue } from "../../../engine/dispatchCue.ts";
import { cuesIn } from "../../../parser/cueId.ts";
import { CUE_KINDS } from "../../../parser/kinds/cueKinds.ts";
import { parseCueToAST } from "../../../parser/parseCue.ts";
import { rewriteCue } from "../../../projects/saved/rewriteCue.ts";

/** Shows on this screen alone what a cue text does to its element, and to a group's members, without its playhead. */
export async function tryCue(tried: Element, text: string): Promise<void> {
  await rewriteCue(tried, text);
  for (const element of [tried, ...tried.querySelectorAll("[data-velmora]")]) {
    for (const cue of cuesIn(cueTextOf(element) ?? "").map(parseCueToAST)) {
      const { animates, unwinds } = (cue && CUE_KINDS[cue.type]) ?? {};
      if (cue && (animates || unwinds)) dispatchCue(cue, { element, isRemote: true });
    }
  }
  for (const entry of allAnimations().filter(({ el }) => tried.contains(el))) {
    // The playhead has not started it, and takes nothing back.
    entry.started = false;
    entry.cfg.sync = false;
  }
}
