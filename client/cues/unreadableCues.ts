/** What nobody could read in the drawing that is being opened, by its text, and why. */
const unreadable = new Map<string, string>();

export function noteUnreadableCue(text: string, problem: string): void {
  unreadable.set(text, problem);
}

/** The problems noted since the last question. */
export function takeUnreadableCues(): string[] {
  const problems = [...unreadable.values()];
  unreadable.clear();
  return problems;
}
