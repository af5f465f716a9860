// An older browser cannot read the program, and would show "Loading…" for ever. This is written so that any can read it.
try {
  // Safari has it since 16.4, as all else that the page needs. A pattern in slashes would end this script as well.
  const lookingBack = "(?<=a)b";
  new RegExp(lookingBack);
  // Firefox has it since 121.
  document.querySelector(":has(a)");
} catch (_) {
  window.stop();
  // The page may be inverted, so the sentence brings both its colours.
  document.documentElement.innerHTML =
    "<body style='margin: 0; min-height: 100vh; background: white; color: black; font: 18px/1.5 sans-serif'>" +
    "<p style='margin: 0 auto; max-width: 30em; padding: 20vh 1em'>" +
    "This browser is too old for Velmora. It needs Safari 16.4, Chrome 109, Firefox 121 or a later one.</p>";
}
