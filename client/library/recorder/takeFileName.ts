/*
 * Turns the name of a take into a file name of lower-case ASCII letters, digits and hyphens,
 * followed by the local date and the format's extension.
 */
import { getFormatInfo } from "./formats.ts";

const LONGEST = 40;

/** "Breath Study #2", recorded as WAV on 5 March 2025, becomes "breath-study-2_20250305.wav". */
export function takeFileName(name: string, mimeType: string, day: Date): string {
  const slug = (name || "recording")
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-|-$/g, "")
    .slice(0, LONGEST);
  const date = [day.getFullYear(), day.getMonth() + 1, day.getDate()].map((part) =>
    String(part).padStart(2, "0"),
  );
  return `${slug}_${date.join("")}${getFormatInfo(mimeType).ext}`;
}
