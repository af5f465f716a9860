/*
 * Stops one file or all sound with a fade, then logs the stop and reports it over OSC.
 */
import { sendOSC } from "../../control/oscOutput.ts";
import { defineCue } from "../../engine/defineCue.ts";
import type { CueOf } from "../../parser/ast.ts";
import { stopAllAudio } from "../../sound/voices/voices.ts";

/** Milliseconds, for a script that names none. */
const FADE_OUT_MS = 120;

defineCue("cueAudioStop", {
  fire(cue) {
    const file = fileIn(cue);
    const written = Number(cue.params?.["fadeOut"] ?? FADE_OUT_MS);
    // Unreadable text gives 120 and -50 gives 0. The voices take seconds, so 120 becomes 0.12,
    // while OSC is told milliseconds.
    const fadeOutMs = Number.isFinite(written) ? Math.max(0, written) : FADE_OUT_MS;
    stopAllAudio(file, fadeOutMs / 1000);
    console.log(`[AUDIO] cueAudioStop -> ${file || "all"}`);
    sendOSC("/cueAudio/stop", { filename: file || "all", fadeOutMs });
  },
});

/** Empty when every file is meant. */
function fileIn({ params, filename, file, raw }: CueOf<"cueAudioStop">): string {
  // An empty text counts as named here, since ?? passes over null and undefined only.
  const named = params?.["choice"] ?? params?.["file"] ?? filename ?? file;
  return String(named ?? /\(([^)]*)\)/.exec(raw ?? "")?.[1] ?? "").trim();
}
