/** The box that shows everybody how long a pause still lasts. */
const box = () => document.getElementById("pause-countdown");

export function showCountdown(seconds: number): void {
  writeSeconds(String(seconds));
  box()?.classList.remove("hidden");
}

/** Shows that the score rests, without seconds. Else it looks as if somebody had pressed Pause. */
export function showRest(): void {
  writeSeconds("A rest: the score goes on by itself");
  box()?.classList.add("is-uncounted");
  box()?.classList.remove("hidden");
}

export function hideCountdown(): void {
  box()?.classList.remove("is-uncounted");
  box()?.classList.add("hidden");
  writeSeconds("");
}

export function writeSeconds(text: string): void {
  const time = document.getElementById("pause-time");
  if (time) time.textContent = text;
}

/** Lets a press on the box skip the pause; nothing behind the box sees the press. */
export function onCountdownClick(skip: () => void): void {
  const countdown = box();
  if (!countdown) {
    console.error("[ERROR] pause-countdown not found.");
    return;
  }
  countdown.addEventListener("click", (event) => {
    event.stopImmediatePropagation();
    skip();
  });
}
