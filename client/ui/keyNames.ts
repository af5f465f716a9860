const NAMES: Readonly<Record<string, string>> = {
  " ": "Space",
  ArrowDown: "↓",
  ArrowLeft: "←",
  ArrowRight: "→",
  ArrowUp: "↑",
  Delete: "Del",
  Escape: "Esc",
  PageDown: "PgDn",
  PageUp: "PgUp",
  "-": "−",
};

/** The sign that a key types: "m" and "M" are two. */
export const typedKey = (key: string): string => NAMES[key] ?? (/.\+./.test(key) ? pressedKey(key) : key);

/** The keys that one presses, by what is written on them: "M" and "Shift+M". */
export function pressedKey(key: string): string {
  const [, held = "", last = key] = /^(.+\+)?(.+)$/s.exec(key) ?? [];
  if (last.length > 1 || last.toLowerCase() === last.toUpperCase()) return held + typedKey(last);
  const isShifted = !held && last !== last.toLowerCase();
  return `${isShifted ? "Shift+" : held}${last.toUpperCase()}`;
}
