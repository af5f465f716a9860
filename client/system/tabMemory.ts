/** What a person declined in this tab; a browser that forbids storage forgets it. */
export const tabMemory = {
  has(key: string): boolean {
    try {
      return sessionStorage.getItem(key) === "1";
    } catch {
      return false;
    }
  },
  mark(key: string): void {
    try {
      sessionStorage.setItem(key, "1");
    } catch {
      // The notice then comes back with the next load.
    }
  },
};
