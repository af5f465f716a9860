/** What to type into a terminal of this system. Windows has two, and blocks npm's own script in one of them. */
export function startOnPort(port: number, system = process.platform): string {
  if (system !== "win32") return `VELMORA_PORT=${port} npm start`;
  return `\n  in PowerShell:         $env:VELMORA_PORT=${port}; npm.cmd start\n  in the command prompt: set VELMORA_PORT=${port}&& npm start`;
}
