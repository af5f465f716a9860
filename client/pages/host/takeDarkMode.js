// The host's console has a storage of its own, and is told by its address how scores look on this computer.
try {
  if (location.hash) localStorage.setItem("velmora-dark-mode", String(location.hash === "#dark"));
} catch {
  // Storage can be forbidden; the page then opens light.
}
