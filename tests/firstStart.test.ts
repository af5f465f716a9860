/*
 * Installs into a copy of the tools with a shell script in place of npm, so nothing is fetched
 * from the network. The script leaves files at known moments, by which the test sees how far it
 * came. The test breaks off one start, then lets three more run through: from nothing, after a
 * changed lock file, and with a package's file missing.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { cpSync, existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";

const root = join(import.meta.dirname, "..");
const copy = mkdtempSync(join(tmpdir(), "velmora-first-"));
/**
 * Written by the script before its sleep, as "late" is after it; the first without the second
 * means that it was stopped in between.
 */
const begun = join(copy, "begun");
const late = join(copy, "late");
const needed = join(copy, "node_modules/needed/package.json");

/** As npm, it takes its time, and goes on for a while when it is asked to end. */
const NPM = `#!/bin/sh
trap "" INT TERM HUP
mkdir -p node_modules/needed
touch "${begun}"
sleep 1
touch "${late}"
echo '{"packages":{"node_modules/needed":{}}}' > node_modules/.package-lock.json
echo '{}' > node_modules/needed/package.json
`;

beforeAll(() => {
  for (const part of ["tools", "package.json", "package-lock.json"])
    cpSync(join(root, part), join(copy, part), { recursive: true });
  mkdirSync(join(copy, "bin"));
  writeFileSync(join(copy, "bin/npm"), NPM, { mode: 0o755 });
  writeFileSync(
    join(copy, "start.mjs"),
    `import { endable } from "./tools/endable.mjs";
    import { ensureInstalled } from "./tools/install.mjs";
    await endable(ensureInstalled);`,
  );
});
afterAll(() => rmSync(copy, { recursive: true, force: true }));

const start = () =>
  spawn(process.execPath, [join(copy, "start.mjs")], {
    env: { ...process.env, PATH: join(copy, "bin") + delimiter + process.env["PATH"] },
  });
const ended = (child: ChildProcess) => new Promise((resolve) => child.on("exit", resolve));

test.skipIf(process.platform === "win32")(
  "a first start that is broken off leaves nothing behind, and later ones install what is missing",
  async () => {
    const first = start();
    // Waiting for this file makes sure that the signal comes while the script is at work, not
    // before it has begun.
    await vi.waitFor(() => expect(existsSync(begun)).toBe(true), 10_000);
    first.kill("SIGINT");
    await ended(first);
    // Longer than the script's sleep of one second: had it outlived the start, "late" would be
    // there by now.
    await new Promise((resolve) => setTimeout(resolve, 1500));
    expect(existsSync(late)).toBe(false);
    // node_modules is not in the list, though the script had made it; "begun" stays, as it lies
    // outside.
    expect(readdirSync(copy).sort()).toEqual(
      ["begun", "bin", "package-lock.json", "package.json", "start.mjs", "tools"].sort(),
    );

    // The exit code is 0 only for a start that ended by itself; after a signal it would be null.
    expect(await ended(start())).toBe(0);
    expect(existsSync(needed)).toBe(true);
    // An update has only what it lacks brought by the network, which may be gone.
    const kept = join(copy, "node_modules/needed/kept");
    // The script does not make this file, so it would be lost if node_modules were removed and
    // made anew.
    writeFileSync(kept, "");
    writeFileSync(join(copy, "package-lock.json"), "{}");
    expect(await ended(start())).toBe(0);
    expect(existsSync(kept)).toBe(true);
    // Takes one file out of a folder that stays, so a look at the folder alone would not notice
    // what is missing.
    rmSync(needed);
    expect(await ended(start())).toBe(0);
    expect(existsSync(needed)).toBe(true);
  },
);
