import { expect, test } from "vitest";
import { thinVersions } from "./thinVersions.ts";

const now = Date.parse("2026-03-10T12:30:00Z");
const version = (time: string, label = "") => {
  const ts = Date.parse(`2026-${time}:00Z`);
  return { time, ts, label, age: now - ts };
};

test("versions thin out with time: each of the last hour, then one an hour, one a day", () => {
  const taken = [
    version("03-10T12:20"),
    version("03-10T12:10"),
    version("03-10T11:29"),
    version("03-10T11:15"),
    version("03-10T11:05", "premiere"),
    version("03-10T10:50"),
    version("03-07T19:00"),
    version("03-07T18:00"),
    version("03-07T09:00", "before somebody else's change"),
    version("03-06T18:00"),
    version("03-01T18:00"),
    version("03-01T17:00"),
  ];
  const gone = ["03-10T11:15", "03-07T18:00"];
  expect(thinVersions(taken).map(({ time }) => time)).toEqual(gone);
  const left = taken.filter(({ time }) => !gone.includes(time));
  expect(thinVersions(left)).toEqual([]);
});

test("a clock that was set back lets nothing go", () => {
  const taken = [version("03-10T12:20"), version("03-10T12:10"), version("03-10T12:05")];
  expect(thinVersions(taken.map((one) => ({ ...one, age: one.age - 1e12 })))).toEqual([]);
});
