// An older browser cannot read the program, and would show "Loading…" for ever.
(() => {
  // Safari knows it from 16.4 on, as all else that the page needs. A pattern in slashes would end this script as well.
  const lookingBack = "(?<=a)b";
  try {
    new RegExp(lookingBack);
    if (window.structuredClone && Array.prototype.findLast) return;
  } catch (_) {}
  window.stop();
  document.documentElement.innerHTML =
    "<p style='margin: 20vh auto; max-width: 30em; padding: 1em; font: 18px/1.5 sans-serif'>" +
    "This browser is too old for Velmora. It needs Safari 16.4, Chrome 109, Firefox 115 or a later one.</p>";
})();
