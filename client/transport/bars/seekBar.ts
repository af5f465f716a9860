import { positionAt } from "../../../common/scoreTime.ts";
import { within01 } from "../../../common/within01.ts";
import { watchFrame } from "../../core/frame.ts";
import { publish, publishState } from "../../core/pageGlobals.ts";
import { transport } from "../../state/transport.ts";
import { showPagePart } from "../../ui/pageParts.ts";
import { relocate, scoreSpan } from "../jumps/relocate.ts";
import { holdPlayhead, letGo } from "../jumps/seek.ts";
import { jumpTo } from "../playback.ts";

/** The bar that shows the playhead's place in the whole score, and takes the room to another one. */

let bar: HTMLInputElement | null = null;
let isPressed = false;

export function initSeekBarListeners(): void {
  const found = document.getElementById("seek-bar");
  if (!(found instanceof HTMLInputElement)) return;
  bar = Object.assign(found, { min: "0", max: "100", step: "0.1" });
  bar.addEventListener("pointerdown", press);
  bar.addEventListener("input", follow);
  // Wherever the pointer has got to, the seek ends with its press.
  addEventListener("pointerup", release, { capture: true });
  addEventListener("pointercancel", release, { capture: true });
  addEventListener("blur", release);
  showPagePart("seek-bar");
}

/** Shows how much of the score time has passed. */
function updateSeekBar(): void {
  if (!bar || isPressed || transport.duration <= 0) return;
  const share = within01(transport.elapsedTime / transport.duration);
  const value = (share * 100).toFixed(1);
  if (Number(bar.value) !== Number(value)) bar.value = value;
}

function press(): void {
  isPressed = true;
  holdPlayhead("seek bar");
}

function follow(): void {
  const x = bar && positionAt((Number(bar.value) / 100) * transport.duration, scoreSpan());
  if (x === null || x === undefined) return;
  holdPlayhead("seek bar");
  relocate({ x, cause: "seek" });
  // A key moves the bar without a press.
  if (!isPressed) letGo("seek bar", takeRoomAlong);
}

function release(): void {
  if (!isPressed) return;
  isPressed = false;
  letGo("seek bar", takeRoomAlong);
  // The keys belong to the score again.
  bar?.blur();
}

function takeRoomAlong(): void {
  jumpTo(transport.playheadX, "seek");
}

watchFrame("hand", updateSeekBar);
publish({ updateSeekBar });
publishState({ seekBar: { get: () => bar } });
