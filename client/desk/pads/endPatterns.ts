import { leadership } from "../../animation/leadership.ts";
import { onResetAll } from "../../animation/resets.ts";
import { padPresets } from "../../presets/controlXYPresets.ts";
import { faderPresets } from "../../presets/o2pPresets.ts";

/** After a rewind or a reset, no pattern leads pads and faders on. All stand where the leading page says. */
onResetAll(() => {
  const _remote = leadership.isFollower();
  for (const presets of [padPresets, faderPresets]) presets.stopSequence({ _remote });
});
