import { existsSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { endable } from "./endable.mjs";
import { ensureInstalled, NotInstalled, wasInstalled } from "./install.mjs";
import { isServed, noteServer } from "./running.mjs";

const root = fileURLToPath(new URL("..", import.meta.url));
const built = `${root}dist/built-from`;

/** npm's words for a network that is missing, or too weak. */
const NO_NETWORK = /\b(EAI_AGAIN|ECONN\w+|EHOSTUNREACH|ENETUNREACH|ENOTFOUND|ERR_SOCKET_TIMEOUT|ETIMEDOUT)\b/;

/**
 * Installs what is missing, and builds what has changed. An update where that can't be leaves the former version to run,
 * and the answer says why. Where there is none, the process ends.
 */
export function prepare() {
  return endable(async () => {
    if (isThere() && (await isServed())) return "";
    const problem = await makeReady();
    noteServer();
    return problem;
  });
}

const isThere = () => wasInstalled() && existsSync(built);

async function makeReady() {
  try {
    await ensureInstalled();
    const { ensureBuilt } = await import("./build.mjs");
    await ensureBuilt();
    return "";
  } catch (error) {
    if (!(error instanceof Error)) throw error;
    const reason = explain(error);
    if (isThere()) return `${reason}\nSo this is Velmora as it was before its update.`;
    console.error(reason);
    process.exit(1);
  }
}

function explain(error) {
  if (/\bENOSPC\b|no space left/i.test(error.message))
    return "The disk is full, and Velmora could not be built.";
  if (["EACCES", "EPERM", "EROFS"].includes(error.code))
    return `Velmora may not write into its own folder, where it builds itself: ${root}\nCopy it to a folder of yours, and start it there.`;
  if (!(error instanceof NotInstalled)) return `Velmora could not be built. ${error.message}`;
  const isOffline = NO_NETWORK.test(error.message);
  const reason = isOffline ? "The first start, and one after an update, take the internet." : error.message;
  return `What Velmora needs could not be installed. ${reason}`;
}
