// Builds the help site from its pages in public/docs.
import { spawn } from "node:child_process";
import { fileURLToPath } from "node:url";

const docs = fileURLToPath(new URL("../public/docs", import.meta.url));
const generator = fileURLToPath(new URL("../node_modules/@11ty/eleventy/cmd.cjs", import.meta.url));

export function buildDocs(settings, output) {
  const args = [generator, "--quiet", `--config=${settings}`, `--output=${output}`];
  return new Promise((resolve, reject) => {
    const run = spawn(process.execPath, args, { cwd: docs, stdio: ["ignore", "ignore", "inherit"] });
    run.on("error", reject);
    run.on("close", (code) =>
      code === 0 ? resolve() : reject(new Error(`The pages of ${settings} were not built`)),
    );
  });
}
