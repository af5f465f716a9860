// Builds the help site, and by `npm run website` the organisation's site: its first page around a mirror of the help.
import { spawn } from "node:child_process";
import { createInterface } from "node:readline";
import { fileURLToPath, pathToFileURL } from "node:url";

const docs = fileURLToPath(new URL("../public/docs", import.meta.url));
const generator = fileURLToPath(new URL("docsProcess.mjs", import.meta.url));

/** Without an `output` folder, the pages go where their settings say. */
export function buildDocs(settings, output) {
  const args = [generator, "--quiet", `--config=${settings}`, ...(output ? [`--output=${output}`] : [])];
  return new Promise((resolve, reject) => {
    // By the channel it notices when this process has gone.
    const run = spawn(process.execPath, args, { cwd: docs, stdio: ["ignore", "ignore", "pipe", "ipc"] });
    // On a slow machine the generator also tells how long it took, which is nobody's concern at a start.
    createInterface(run.stderr).on("line", (line) => {
      if (!line.includes("] Benchmark ")) console.error(line);
    });
    // Before what it has written is removed.
    process.prependOnceListener("exit", () => run.kill("SIGKILL"));
    run.on("error", reject);
    run.on("close", (code) =>
      code === 0 ? resolve() : reject(new Error(`The pages of ${settings} were not built`)),
    );
  });
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) {
  await buildDocs("eleventy.mirror.config.js");
  await buildDocs("eleventy.landing.config.js");
}
