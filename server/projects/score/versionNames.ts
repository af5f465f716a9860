/** A version of the score is an SVG file named by its time and label: "2026-03-01T18-04-05.123Z premiere.svg". */
const VERSION_NAME = /^(\d{4}-\d\d-\d\dT\d\d)-(\d\d)-(\d\d\.\d{3}Z)(?: (.*))?\.svg$/;

export function nameVersion(ts: number, label: string): string {
  const time = new Date(ts).toISOString().replaceAll(":", "-");
  // What a file name cannot hold on some system is written as in an address.
  const named = [...label]
    .slice(0, 45)
    .join("")
    .replace(
      /[%/\\:*?"<>|\p{Cc}]/gu,
      (character) => `%${character.charCodeAt(0).toString(16).padStart(2, "0")}`,
    );
  return `${time}${named && ` ${named}`}.svg`;
}

/** The time and label of a version. A file put there by hand has the time it was written and its own name. */
export function readVersionName(file: string, written: number): { ts: number; label: string } {
  const [, hour, minutes, seconds, label = ""] = VERSION_NAME.exec(file) ?? [];
  const ts = Date.parse(`${hour}:${minutes}:${seconds}`);
  if (Number.isNaN(ts)) return { ts: written, label: file.replace(/\.svg$/i, "") };
  return {
    ts,
    label: label.replace(/%([\da-f]{2})/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16))),
  };
}
