/** The colour in which an element of this colour flashes; null for one without any. */
export function opposite(colour: string): string | null {
  if (colour === "" || colour === "none") return null;
  if (colour === "black") return "white";
  if (colour === "white") return "black";
  const digits = /^#?([0-9a-f]{6})$/i.exec(colour)?.[1];
  if (!digits) return "#fff";
  const parts = [0, 2, 4].map((at) => 255 - Number.parseInt(digits.slice(at, at + 2), 16));
  return `rgb(${parts.join(",")})`;
}
