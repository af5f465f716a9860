/** 0:03.5 */
export function formatTime(seconds: number): string {
  // Rounded first: 59.96 is a minute.
  const tenths = Math.round(seconds * 10);
  // The padding to four characters keeps two digits before the point: 35 tenths give 0:03.5.
  return `${Math.floor(tenths / 600)}:${((tenths % 600) / 10).toFixed(1).padStart(4, "0")}`;
}

/**
 * Compares rounded tenths as formatTime does, so 59.96 becomes 1:00.0 and not 60.0s.
 */
export function formatLength(seconds: number): string {
  return Math.round(seconds * 10) < 600 ? `${seconds.toFixed(1)}s` : formatTime(seconds);
}

export function formatChannels(count: number): string {
  return ["", "mono", "stereo"][count] ?? `${count}ch`;
}
