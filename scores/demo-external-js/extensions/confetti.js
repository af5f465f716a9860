/**
 * A score's own script. The server finds it in `extensions/`, each page imports it when the score opens, and a cue calls
 * what it exports: `ext(fn:confetti.onClick, on:click)`.
 */
const LIBRARY = new URL("../lib/confetti.min.js", import.meta.url).href;

const COLOURS = [
  ["#ff6b6b", "#feca57", "#48dbfb"],
  ["#ff9ff3", "#feca57", "#54a0ff"],
  ["#5f27cd", "#00d2d3", "#ff9f43"],
  ["#10ac84", "#ee5a24", "#0abde3"],
];

/** Pending while the library loads; a failed load is tried again at the next click. */
let loading = null;

/** Never fails: without its library the score plays on. */
function loadLibrary() {
  if (window.confetti) return Promise.resolve();
  loading ??= new Promise((resolve) => {
    const script = document.createElement("script");
    script.src = LIBRARY;
    script.onload = () => {
      // By itself it draws in a thread of its own, by which WebKit on Linux now and then loses the whole page.
      window.confetti = window.confetti.create(null, { resize: true });
      resolve(console.log("[ext:confetti] loaded"));
    };
    script.onerror = () => resolve(console.warn("[ext:confetti] CDN load failed"));
    document.head.append(script);
  }).finally(() => {
    loading = null;
  });
  return loading;
}

/** `context` tells what has happened: `context.element` is the element of the cue, `context.clickEvent` the click. */
export async function onClick() {
  await loadLibrary();
  const colors = COLOURS[Math.floor(Math.random() * COLOURS.length)];
  window.confetti?.({ particleCount: 120, spread: 80, origin: { y: 0.6 }, colors });
}

void loadLibrary();
console.log("[ext:confetti] Extension module loaded");
