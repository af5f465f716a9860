// Which servers run from the build in dist/. Their pages still load from there: nobody may replace it beneath them.
import { existsSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { join } from "node:path";
import { fileURLToPath } from "node:url";

const dist = fileURLToPath(new URL("../dist", import.meta.url));
/** The build holds a file of this name for each, with its port. One that was killed leaves it; copies take it along. */
const NOTE = "runs-on-";

export async function refuseBeneathServer() {
  const notes = existsSync(dist) ? readdirSync(dist).filter((name) => name.startsWith(NOTE)) : [];
  for (const note of notes) {
    const port = Number(note.slice(NOTE.length));
    if (await servesFromHere(port))
      throw new Error(`Another one, on port ${port}, runs from the same folder and has to end first.`);
  }
}

/** Whether a server is there already on the port of this start, which then only tells of it, or shows its window. */
export const isServed = () => isTaken(ownPort());

/** Notes that this process is about to become a server. */
export function noteServer() {
  const note = join(dist, NOTE + ownPort());
  try {
    writeFileSync(note, "");
  } catch {
    // Where it may not write, it does not build either.
    return;
  }
  process.once("exit", () => rmSync(note, { force: true }));
}

const ownPort = () => Number(process.env.VELMORA_PORT) || 8001;

/** Whether a server runs there from this folder: another program may have the port by now, or a server from elsewhere. */
async function servesFromHere(port) {
  const name = `asked-by-${process.pid}`;
  const question = join(dist, "public", name);
  try {
    writeFileSync(question, name);
    const answer = await fetch(`http://127.0.0.1:${port}/${name}`, { signal: AbortSignal.timeout(5000) });
    return (await answer.text()) === name;
  } catch {
    return false;
  } finally {
    rmSync(question, { force: true });
  }
}

function isTaken(port) {
  return new Promise((resolve) => {
    const door = createServer();
    door.once("error", ({ code }) => resolve(code === "EADDRINUSE"));
    door.listen(port, () => door.close(() => resolve(false)));
  }).catch(() => false);
}
