import {
  chownSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { goOnAsUser } from "./goOnAsUser.ts";

const ANA = 54321;
const BEN = 54322;

test.runIf(process.getuid?.() === 0)(
  "an administrator's start gives back what lies in the user's own folders, and nothing else",
  async () => {
    const root = mkdtempSync(join(tmpdir(), "velmora-user-"));
    onTestFinished(() => rmSync(root, { recursive: true }));
    const at = (path: string) => join(root, path);
    const folders = ["home/Velmora", "disk/ana/Velmora", "disk/ben/Velmora", "disk/Velmora"];
    const files = folders.map((folder) => `${folder}/Tide/score.svg`);
    for (const file of files) {
      mkdirSync(dirname(at(file)), { recursive: true });
      writeFileSync(at(file), "");
    }
    for (const folder of ["home", "disk/ana"]) chownSync(at(folder), ANA, ANA);
    chownSync(at("disk/ben"), BEN, BEN);
    writeFileSync(at("disk/key"), "");
    linkSync(at("disk/key"), at("disk/ana/Velmora/Tide/linked"));
    // Whoever keeps the projects at the top of a disk has other things there.
    mkdirSync(at("disk/ana/Velmora/backups"));
    symlinkSync(at("disk"), at("home/disk"));

    vi.stubEnv("HOME", at("home"));
    onTestFinished(() => void vi.unstubAllEnvs());
    for (const folder of [...folders, "home/disk/Velmora"]) await goOnAsUser(at(folder), at("none"));
    const owners = [...files, "disk/key", "disk/ana/Velmora/backups"].map((file) => statSync(at(file)).uid);
    expect(owners).toEqual([ANA, ANA, 0, 0, 0, 0]);
  },
);
