/** When a version was taken, in this device's time: "Today 14:05", "Yesterday 09:30", "2026-03-01 18:00". */
export function versionTime(taken: number, now: number): string {
  const time = new Date(taken);
  const twoDigits = (value: number) => String(value).padStart(2, "0");
  const clock = `${twoDigits(time.getHours())}:${twoDigits(time.getMinutes())}`;
  const today = new Date(now);
  const yesterday = new Date(today.getFullYear(), today.getMonth(), today.getDate() - 1);
  if (time.toDateString() === today.toDateString()) return `Today ${clock}`;
  if (time.toDateString() === yesterday.toDateString()) return `Yesterday ${clock}`;
  return `${time.getFullYear()}-${twoDigits(time.getMonth() + 1)}-${twoDigits(time.getDate())} ${clock}`;
}
