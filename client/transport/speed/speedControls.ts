import { publish } from "../../core/pageGlobals.ts";
import { transport } from "../../state/transport.ts";
import { tellRoom } from "../room/tellRoom.ts";
import { adoptTempo, changeSpeed, heldTempo, speedHere } from "./speed.ts";
import { stepSpeed } from "./stepSpeed.ts";

/** Changes the rate that is shown by `delta`, and with it the tempo at which performers play from now on. */
export function adjustSpeed(delta: number): void {
  const before = transport.speedMultiplier || 1;
  const speed = stepSpeed(before, delta);
  adoptTempo((heldTempo() * speed) / before);
  changeSpeed(speed);
  tell();
}

/** Sets the tempo as a multiple of what the score says; 1 returns to that. */
export function setSpeed(factor: number): void {
  const speed = (transport.speedMultiplier / heldTempo()) * factor;
  adoptTempo(factor);
  changeSpeed(speed);
  // The project's own rate may just have changed.
  changeSpeed(speedHere());
  tell();
}

function tell(): void {
  const { speedMultiplier: multiplier } = transport;
  tellRoom("set_speed_multiplier", { multiplier, tempo: heldTempo(), source: "setSpeed" });
}

publish({ adjustSpeed, setSpeed });
