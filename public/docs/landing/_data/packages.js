import { existsSync, readdirSync } from "node:fs";
import { fileURLToPath } from "node:url";

const builds = fileURLToPath(new URL("../../../../dist", import.meta.url));

/** The desktop builds that lie ready to be downloaded, beside the server and the pages that were built here. */
export default function () {
  const files = existsSync(builds) ? readdirSync(builds) : [];
  return files.filter((name) => /\.(?:AppImage|deb|dmg|exe|zip)$/.test(name)).sort();
}
