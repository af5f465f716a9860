import { DEFAULT_PREFERENCES } from "../../../common/preferences/preferences.ts";
import { publishFields } from "../../core/pageGlobals.ts";
import { onPreference } from "../../state/preferences.ts";

const { touchSeekFriction, touchSeekStopThreshold, wheelSeekSensitivity, touchPanSingleFinger } =
  DEFAULT_PREFERENCES;

/** How the score answers the hand. A change counts at once, also for a score that is gliding. */
export const handling = {
  touchSeekFriction,
  touchSeekStopThreshold,
  wheelSeekSensitivity,
  touchPanSingleFinger,
};

const KEYS = Object.keys(handling) as (keyof typeof handling)[];
for (const key of KEYS) onPreference(key, (value) => void Object.assign(handling, { [key]: value }));
publishFields(handling, ...KEYS);
