// Before the first paint: a page inverted later would flash white on a dark stage.
try {
  if (localStorage.getItem("velmora-dark-mode") === "true") {
    document.documentElement.style.filter = "invert(1) hue-rotate(180deg)";
    document.documentElement.style.background = "black";
    document.documentElement.classList.add("inverted");
  }
} catch {
  // Storage can be forbidden; the page then opens light.
}
