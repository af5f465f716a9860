const REST_MS = 250;

/**
 * Says each thing at once, and what is to be said again meanwhile once more a moment later. By these words all pages of a
 * project read something anew: nobody can have them do so all the time.
 */
export function sayNowAndThen(say: (text: string) => void): (text: string) => void {
  /** What was just said, and whether it has to be said again. */
  const said = new Map<string, boolean>();

  return function sayNow(text) {
    if (said.has(text)) {
      said.set(text, true);
      return;
    }
    say(text);
    said.set(text, false);
    setTimeout(() => {
      const isAgain = said.get(text);
      said.delete(text);
      if (isAgain) sayNow(text);
    }, REST_MS).unref();
  };
}
