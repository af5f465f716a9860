import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { parseArgs } from "node:util";
import type { MidiPorts, OscDestination, Settings, Source } from "./settings.ts";
import type { StoredSettings } from "./settingsFile.ts";

/** A setting that cannot be used. The message says which one, and what it takes. */
export class BadSetting extends Error {}

export interface SettingSources {
  /** What follows the program's name on the command line. */
  readonly args: readonly string[];
  readonly env: NodeJS.ProcessEnv;
  readonly stored: StoredSettings;
}

const texts = { type: "string", multiple: true } as const;
const OPTIONS = { "osc-in-port": texts, "osc-out": texts, "midi-in-port": texts, "midi-out-port": texts };

/** The desktop window hands on options of its own, so that none is refused. */
const readArguments = (args: readonly string[]) =>
  parseArgs({ args: [...args], options: OPTIONS, strict: false, allowPositionals: true });

/** What of a command line has no effect: mistyped, or what a terminal has left of an option. */
export function uselessArguments(args: readonly string[]): string[] {
  const { values, positionals } = readArguments(args);
  const unknown = Object.keys(values).filter((name) => !Object.hasOwn(OPTIONS, name));
  return [...unknown.map((name) => `--${name}`), ...positionals];
}

/** An option wins over the environment, the environment over the settings file, the file over the default. */
export function readSettings({ args, env, stored }: SettingSources): Settings {
  const { values } = readArguments(args);
  const option = (name: string): string[] | undefined => {
    const given = values[name] as (string | boolean)[] | undefined;
    return given?.map((text) => {
      if (typeof text === "string" && text.trim() !== "") return text.trim();
      throw new BadSetting(`--${name} needs a value behind it.`);
    });
  };
  const last = (name: string) => option(name)?.at(-1);

  const projectsDir = firstGiven<string>(defaultProjectsDir(), {
    env: env.VELMORA_PROJECTS_DIR && absoluteFolder(env.VELMORA_PROJECTS_DIR),
    file: stored.projectsDir,
  });
  const oscIn = firstGiven<number>(57121, {
    flag: readPort("--osc-in-port", last("osc-in-port")),
    env: readPort("VELMORA_OSC_IN_PORT", env.VELMORA_OSC_IN_PORT),
    file: stored.osc?.in,
  });
  const oscOut = firstGiven<readonly OscDestination[]>([{ host: "127.0.0.1", port: 57120 }], {
    flag: option("osc-out")?.map((text) => readDestination("--osc-out", text)),
    env: env.VELMORA_OSC_OUT?.split(",")
      .filter((text) => text.trim() !== "")
      .map((text) => readDestination("VELMORA_OSC_OUT", text)),
    file: stored.osc?.out,
  });
  const midi: MidiPorts = { in: last("midi-in-port"), out: last("midi-out-port") };
  return {
    port: readPort("VELMORA_PORT", env.VELMORA_PORT) ?? 8001,
    address: readAddress(env.VELMORA_ADDRESS),
    projectsDir: projectsDir.value,
    seenProjectsDir: stored.seenProjectsDir,
    osc: { in: oscIn.value, out: oscOut.value },
    midi,
    source: { projectsDir: projectsDir.source, osc: { in: oscIn.source, out: oscOut.source } },
  };
}

export function defaultProjectsDir(): string {
  return join(homedir(), "Velmora");
}

/** The absolute form of a folder's path as a person types it: "~/" is the home folder. */
export function absoluteFolder(text: string): string {
  const path = text.trim();
  return resolve(/^~($|[/\\])/.test(path) ? join(homedir(), path.slice(1)) : path);
}

/** A port from 1 to 65535; undefined when there is no text. */
export function readPort(name: string, text: string | undefined): number | undefined {
  if (text === undefined || text.trim() === "") return undefined;
  const port = /^\s*\d{1,5}\s*$/.test(text) ? Number(text) : 0;
  if (port >= 1 && port <= 65535) return port;
  throw new BadSetting(`${name} must be a port from 1 to 65535, not "${text.trim()}".`);
}

function readAddress(text = ""): URL | undefined {
  if (text.trim() === "") return undefined;
  const address = text.includes("://") ? text.trim() : `https://${text.trim()}`;
  if (URL.canParse(address) && /^https?:$/.test(new URL(address).protocol)) return new URL(address);
  throw new BadSetting(
    `VELMORA_ADDRESS must be an address such as https://score.example.org, not "${text}".`,
  );
}

function readDestination(name: string, text: string): OscDestination {
  const [, host = "", port] = /^\s*(?:\[?([^\s,]+?)\]?)?:(\d+)\s*$/.exec(text) ?? [];
  if (!port || !host) {
    throw new BadSetting(
      `${name} must be an address and a port such as 127.0.0.1:57120, not "${text.trim()}".`,
    );
  }
  return { host, port: readPort(name, port) ?? 0 };
}

type Given<Value> = { readonly [Name in Exclude<Source, "default">]?: Value | "" | undefined };

function firstGiven<Value>(fallback: Value, given: Given<Value>): { value: Value; source: Source } {
  for (const source of ["flag", "env", "file"] as const) {
    const value = given[source];
    const isGiven = Array.isArray(value) ? value.length > 0 : value !== undefined && value !== "";
    if (isGiven) return { value: value as Value, source };
  }
  return { value: fallback, source: "default" };
}
