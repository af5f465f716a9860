// One run of the help's generator, which `buildDocs.mjs` starts. It takes the settings that the generator takes.
import { mkdtempSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

// Nobody would wait for the pages any more. The generator would complain without end that nobody hears it.
process.on("disconnect", () => process.exit(1));
process.stderr.on("error", () => process.exit(1));
process.channel?.unref();

// The generator takes paths for addresses, where these signs mean something else.
if (/[#?%]/.test(process.cwd())) {
  const plain = mkdtempSync(join(tmpdir(), "velmora-docs-"));
  const link = join(plain, "docs");
  symlinkSync(process.cwd(), link, "junction");
  process.on("exit", () => rmSync(plain, { recursive: true, force: true }));
  process.cwd = () => link;
}

await import("../node_modules/@11ty/eleventy/cmd.cjs");
