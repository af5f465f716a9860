/** To a server without a screen, a tunnel may bring the port of the scores alone, and not the one of its console. */
export async function isWithinReach(console: string, port = 0): Promise<boolean> {
  // Whoever asks for the server's machine by its address in the network sits there.
  if (!/^(localhost|127\.[\d.]+|\[::1\])$/.test(location.hostname)) return true;
  // Behind another port than the server's own, this machine may have a server and a console as well.
  if (Number(location.port || 80) !== port) return false;
  return fetch(new URL("/favicon.svg", console), { mode: "no-cors" }).then(
    () => true,
    () => false,
  );
}

/** Says how the tunnel brings the console, too. */
export function tellOfTunnel(console: string): void {
  const link = document.querySelector<HTMLAnchorElement>("#tunnel-console")!;
  link.href = console;
  link.textContent = console;
  const { port } = new URL(console);
  document.getElementById("tunnel-port")!.textContent = port;
  document.getElementById("tunnel-ssh")!.textContent = `-L ${port}:localhost:${port}`;
  document.getElementById("tunnel-section")!.classList.remove("hidden");
}
