// An address that names a project shows its loading card at once, long before the first module runs.
(() => {
  const address = new URLSearchParams(location.search);
  const project = address.get("project");
  if (!project || address.get("view")) return;
  const loader = document.getElementById("velmora-loader");
  loader?.classList.add("visible");
  const line = loader?.querySelector(".velmora-loader-project");
  if (line) line.textContent = `Loading "${project}"`;
  const splash = document.getElementById("splash");
  if (splash) splash.style.display = "none";
})();
