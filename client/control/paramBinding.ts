export { publish } from "./publish.ts";
export { VEL_IDLE_MS, VEL_WINDOW_MS, velocityChannels } from "./velocity.ts";
