import type { Choice } from "../../ui/customSelect.ts";

export const RECORDING_DURATION_OPTIONS: readonly Choice[] = [
  { value: "10", text: "10 seconds" },
  { value: "20", text: "20 seconds" },
  { value: "30", text: "30 seconds" },
  { value: "60", text: "60 seconds" },
  { value: "custom", text: "Custom..." },
  { value: "freewheel", text: "Until stop" },
];

const USUAL_SECONDS = 45;
const [SHORTEST, LONGEST] = [5, 300];

/** After how many milliseconds a take ends by itself; null: never. `seconds` are those of a custom length. */
export function takeLengthMs(choice: string, seconds: string): number | null {
  if (choice === "freewheel") return null;
  if (choice !== "custom") return Number(choice) * 1000;
  const wanted = Number.parseInt(seconds, 10) || USUAL_SECONDS;
  return Math.max(SHORTEST, Math.min(LONGEST, wanted)) * 1000;
}
