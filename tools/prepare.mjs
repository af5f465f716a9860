import { existsSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { ensureInstalled, wasInstalled } from "./install.mjs";

const built = fileURLToPath(new URL("../dist/built-from", import.meta.url));

/** npm's words for a network that is missing, or too weak. */
const NO_NETWORK = /\b(EAI_AGAIN|ECONN\w+|EHOSTUNREACH|ENETUNREACH|ENOTFOUND|ERR_SOCKET_TIMEOUT|ETIMEDOUT)\b/;

/**
 * Installs what is missing, and builds what has changed. Where that can't be, a sentence says why. An update that can't
 * be installed leaves the former version to run; else the process ends.
 */
export async function prepare() {
  try {
    ensureInstalled();
    const { ensureBuilt } = await import("./build.mjs");
    await ensureBuilt();
  } catch (error) {
    if (!(error instanceof Error)) throw error;
    console.error(explain(error));
    if (!isFromNpm(error) || !wasInstalled() || !existsSync(built)) process.exit(1);
    console.error("Velmora starts as it was before its update.");
  }
}

const isFromNpm = (error) => error.status !== undefined;

function explain(error) {
  if (["EACCES", "EPERM", "EROFS"].includes(error.code))
    return `Velmora may not write into its own folder, where it builds itself: ${error.path ?? process.cwd()}\nCopy it to a folder of yours, and start it there.`;
  if (isFromNpm(error)) {
    const said = String(error.stderr ?? error.message);
    const reason = NO_NETWORK.test(said)
      ? "The first start, and one after an update, take the internet."
      : said;
    return `What Velmora needs could not be installed. ${reason}`;
  }
  return error.stack ?? String(error);
}
