import { spawn } from "node:child_process";

export function openInBrowser(address: string): void {
  const [program, ...args] = {
    darwin: ["open", address],
    win32: ["rundll32", "url.dll,FileProtocolHandler", address],
  }[process.platform as string] ?? ["xdg-open", address];
  const opener = spawn(program!, args, { stdio: "ignore", detached: true });
  opener.on("error", (error) => console.warn(`[shell] no web browser for ${address}:`, error.message));
  opener.unref();
}
