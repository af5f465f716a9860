import { publish } from "../../core/pageGlobals.ts";
import { transport } from "../../state/transport.ts";
import { tellRoom } from "../room/tellRoom.ts";
import { adoptSpeed } from "./speed.ts";
import { stepSpeed } from "./stepSpeed.ts";

/** Changes the rate that is shown by `delta`, whatever the project's own rate. */
export function adjustSpeed(delta: number): void {
  tellSpeed(stepSpeed(transport.speedMultiplier || 1, delta));
}

/** Sets the rate as a multiple of the project's own; 1 returns to that. */
export function setSpeed(relativeMultiplier: number): void {
  tellSpeed(relativeMultiplier * (transport.baseSpeedMultiplier || 1));
}

function tellSpeed(multiplier: number): void {
  adoptSpeed(multiplier);
  tellRoom("set_speed_multiplier", { multiplier: transport.speedMultiplier, source: "setSpeed" });
}

publish({ adjustSpeed, setSpeed });
