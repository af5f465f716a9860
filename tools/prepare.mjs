import { ensureInstalled } from "./install.mjs";

/** Installs what is missing, and builds what has changed. Where that can't be, a sentence says why, and the process ends. */
export async function prepare() {
  try {
    ensureInstalled();
    const { ensureBuilt } = await import("./build.mjs");
    await ensureBuilt();
  } catch (error) {
    if (!(error instanceof Error)) throw error;
    console.error(explain(error));
    process.exit(1);
  }
}

function explain(error) {
  if (["EACCES", "EPERM", "EROFS"].includes(error.code))
    return `Velmora may not write into its own folder, where it builds itself: ${error.path ?? process.cwd()}\nCopy it to a folder of yours, and start it there.`;
  if (error.status !== undefined)
    return "What Velmora needs could not be installed. The first start takes the internet; later ones do without.";
  return error.stack ?? String(error);
}
