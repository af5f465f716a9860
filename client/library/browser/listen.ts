/** One sound at a time is tried out, whatever dialog it is in. */
let playing: { readonly player: HTMLAudioElement; readonly button: HTMLElement } | null = null;

const [PLAY, STOP] = ["▶", "■"];

/** Plays the file at an address in place of the one before; pressed again, its button stops it. */
export function togglePreview(button: HTMLElement, address: string, onFailure: () => void): void {
  const isStopped = playing?.button === button;
  stopPreview();
  if (isStopped) return;
  const player = new Audio(address);
  const begun = { player, button };
  const stop = () => {
    if (playing === begun) stopPreview();
  };
  playing = begun;
  button.textContent = STOP;
  player.addEventListener("ended", stop);
  player.play().catch(() => {
    // Whoever has stopped it knows why it does not play.
    if (playing !== begun) return;
    stop();
    onFailure();
  });
}

export function stopPreview(): void {
  if (!playing) return;
  const { player, button } = playing;
  playing = null;
  player.pause();
  player.removeAttribute("src");
  player.load();
  button.textContent = PLAY;
}
