import { existsSync, readFileSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import { homedir } from "node:os";
import { delimiter, dirname, join } from "node:path";
import { replaceFile } from "../../projects/replaceFile.ts";
import { Refusal } from "../requests/refusal.ts";

/** Linux desktops take a menu entry as a file; it opens Velmora's own window where there is one. */
export function launcherStatus(appDir: string) {
  const supported = process.platform === "linux" && startsAWindow(appDir);
  return { supported, installed: supported && existsSync(entryFile()) };
}

export async function installLauncher(appDir: string): Promise<void> {
  if (!launcherStatus(appDir).supported) {
    throw new Refusal(400, "A menu entry cannot be made on this computer.");
  }
  await mkdir(dirname(entryFile()), { recursive: true });
  await replaceFile(entryFile(), menuEntry(appDir));
}

function menuEntry(appDir: string): string {
  // A menu starts programs without the terminal's search path.
  const path = [dirname(process.execPath), "/usr/local/bin", "/usr/bin", "/bin"].join(delimiter);
  return `[Desktop Entry]
Type=Application
Name=Velmora
Comment=A real-time score for networked music
Exec=env ${quote(`PATH=${path}`)} npm run desktop
Path=${appDir}
Icon=${join(appDir, "public/favicon.svg")}
Terminal=false
Categories=AudioVideo;Audio;
`;
}

/** Quoted as the rules for menu entries ask. */
function quote(text: string): string {
  return `"${text
    .replace(/[\\"`$]/g, "\\$&")
    .replace(/\\/g, "\\\\")
    .replace(/%/g, "%%")}"`;
}

function entryFile(): string {
  const folder = process.env.XDG_DATA_HOME || join(homedir(), ".local/share");
  return join(folder, "applications/velmora.desktop");
}

function startsAWindow(appDir: string): boolean {
  try {
    return "desktop" in JSON.parse(readFileSync(join(appDir, "package.json"), "utf8")).scripts;
  } catch {
    return false;
  }
}
