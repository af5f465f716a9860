/** Files that say nothing of themselves by then are damaged, or of a kind that the device lacks. */
const PATIENCE_MS = 3000;

/** How long a sound file says that it is, without decoding it. Null when it does not. */
export async function secondsOf(file: Blob): Promise<number | null> {
  const address = URL.createObjectURL(file);
  const player = new Audio();
  player.preload = "metadata";
  try {
    await new Promise((resolve) => {
      for (const event of ["durationchange", "error"])
        player.addEventListener(event, resolve, { once: true });
      setTimeout(resolve, PATIENCE_MS);
      player.src = address;
    });
    return Number.isFinite(player.duration) ? player.duration : null;
  } finally {
    player.removeAttribute("src");
    URL.revokeObjectURL(address);
  }
}
