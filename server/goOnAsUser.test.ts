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
  () => {
    const root = mkdtempSync(join(tmpdir(), "velmora-user-"));
    onTestFinished(() => rmSync(root, { recursive: true }));
    const at = (path: string) => join(root, path);
    const files = ["home/Velmora/a", "disk/ana/Velmora/a", "disk/ben/Velmora/a", "disk/Velmora/a"];
    for (const file of files) {
      mkdirSync(dirname(at(file)), { recursive: true });
      writeFileSync(at(file), "");
    }
    for (const folder of ["home", "disk/ana"]) chownSync(at(folder), ANA, ANA);
    chownSync(at("disk/ben"), BEN, BEN);
    writeFileSync(at("disk/key"), "");
    linkSync(at("disk/key"), at("disk/ana/Velmora/linked"));
    symlinkSync(at("disk"), at("home/disk"));

    vi.stubEnv("HOME", at("home"));
    onTestFinished(() => void vi.unstubAllEnvs());
    goOnAsUser([...files.map((file) => dirname(at(file))), at("home/disk/Velmora")]);
    expect([...files, "disk/key"].map((file) => statSync(at(file)).uid)).toEqual([ANA, ANA, 0, 0, 0]);
  },
);
