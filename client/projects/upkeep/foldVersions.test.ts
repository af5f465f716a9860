import { expect, test } from "vitest";
import { VERSION_REASONS } from "../../../common/versionReasons.ts";
import { foldVersions } from "./foldVersions.ts";

test("versions of one sitting lie together, those with a name alone", () => {
  const kept: readonly [minute: number, label?: string][] = [
    [100],
    [99, VERSION_REASONS.byAnother],
    [91],
    [90, "premiere"],
    [89],
    [70],
    [61],
  ];
  const versions = kept.map(([minute, label = ""]) => ({ ts: minute * 60_000, label }));
  const minutes = foldVersions(versions).map((sitting) => sitting.map(({ ts }) => ts / 60_000));
  expect(minutes).toEqual([[100, 99, 91], [90], [89], [70, 61]]);
});
