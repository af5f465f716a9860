import { publishFields } from "../../core/pageGlobals.ts";
import { onPreferences, type ProjectPreferences } from "../../state/project.ts";

/** How the score answers the hand. A change counts at once, also for a score that is gliding. */
export interface Handling {
  /** Share of its speed that a gliding score keeps every 16 ms. */
  touchSeekFriction: number;
  /** World units per second below which it stands still. */
  touchSeekStopThreshold: number;
  /** Factor on the way that a turn of the wheel takes the score. */
  wheelSeekSensitivity: number;
  /** One finger across the scroll axis pans an enlarged score. */
  touchPanSingleFinger: boolean;
}

export const handling: Handling = {
  touchSeekFriction: 0.95,
  touchSeekStopThreshold: 5,
  wheelSeekSensitivity: 1,
  touchPanSingleFinger: false,
};

/** A project that says nothing of it changes nothing. */
function takePreferences(preferences: ProjectPreferences): void {
  const { touchSeekFriction, touchSeekStopThreshold, wheelSeekSensitivity, touchPanSingleFinger } =
    preferences;
  if (isPositive(touchSeekFriction) && touchSeekFriction < 1) handling.touchSeekFriction = touchSeekFriction;
  if (isPositive(touchSeekStopThreshold)) handling.touchSeekStopThreshold = touchSeekStopThreshold;
  if (isPositive(wheelSeekSensitivity)) handling.wheelSeekSensitivity = wheelSeekSensitivity;
  if (typeof touchPanSingleFinger === "boolean") handling.touchPanSingleFinger = touchPanSingleFinger;
}

function isPositive(value: unknown): value is number {
  return typeof value === "number" && value > 0;
}

onPreferences(takePreferences);
publishFields(handling, ...(Object.keys(handling) as (keyof Handling)[]));
