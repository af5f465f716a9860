import { homedir } from "node:os";
import { expect, test } from "vitest";
import { readSettings, uselessArguments } from "./readSettings.ts";

const read = (args: string[], env: NodeJS.ProcessEnv = {}, stored = {}) =>
  readSettings({ args, env, stored });

test("an option wins over the environment, the environment over the file, the file over the default", () => {
  const file = { projectsDir: "/from/file", osc: { in: 7001, out: [{ host: "file", port: 1 }] } };
  const env = {
    VELMORA_PROJECTS_DIR: "~/scores",
    VELMORA_OSC_IN_PORT: "7002",
    VELMORA_OSC_OUT: "env:1, [::1]:2",
  };
  const args = ["--osc-in-port", "7003", "--osc-out=flag:1", "--osc-out", "flag:2", "--midi-in-port", "Pad"];
  expect(read(args, env, file)).toMatchObject({
    osc: {
      in: 7003,
      out: [
        { host: "flag", port: 1 },
        { host: "flag", port: 2 },
      ],
    },
    midi: { in: "Pad" },
    source: { projectsDir: "env", osc: { in: "flag", out: "flag" } },
  });
  expect(read([], env, file)).toMatchObject({
    projectsDir: `${homedir()}/scores`,
    osc: {
      in: 7002,
      out: [
        { host: "env", port: 1 },
        { host: "::1", port: 2 },
      ],
    },
  });
  expect(read([], {}, file)).toMatchObject({ ...file, source: { osc: { in: "file", out: "file" } } });
  // Set but empty counts as not set.
  expect(read([], { VELMORA_PORT: "", VELMORA_PROJECTS_DIR: "", VELMORA_OSC_OUT: "" })).toEqual({
    port: 8001,
    projectsDir: `${homedir()}/Velmora`,
    osc: { in: 57121, out: [{ host: "127.0.0.1", port: 57120 }] },
    midi: {},
    source: { projectsDir: "default", osc: { in: "default", out: "default" } },
  });
});

test.each([
  [[], { VELMORA_PORT: "80o1" }, 'VELMORA_PORT must be a port from 1 to 65535, not "80o1".'],
  [["--osc-in-port", "70000"], {}, "--osc-in-port must be a port"],
  [["--osc-out", "57120"], {}, "--osc-out must be an address and a port such as 127.0.0.1:57120"],
  [["--midi-in-port"], {}, "--midi-in-port needs a value"],
])("%j with %j is refused in plain words", (args, env, message) => {
  expect(() => read(args, env)).toThrow(message);
});

test.each([
  [["--osc-out", "10.0.0.2:9000"], []],
  [
    ["--ocs-out", "10.0.0.2:9000"],
    ["--ocs-out", "10.0.0.2:9000"],
  ],
  // PowerShell keeps the two dashes to itself, and npm then the option.
  [["10.0.0.2:9000"], ["10.0.0.2:9000"]],
])("of %j, %j has no effect", (args, useless) => {
  expect(uselessArguments(args)).toEqual(useless);
});
