export interface OscDestination {
  readonly host: string;
  readonly port: number;
}

export interface OscPorts {
  /** The port on which the server hears outside software. */
  readonly in: number;
  readonly out: readonly OscDestination[];
}

export interface MidiPorts {
  /** Any part of the device's name; none: no input is opened. */
  readonly in?: string;
  /** None: a virtual port that other software can choose. */
  readonly out?: string;
}

/** Where a setting came from. "flag" is the command line; it and "env" fix the setting for this run. */
export type Source = "flag" | "env" | "file" | "default";

export interface Settings {
  readonly port: number;
  /** The address under which a proxy serves Velmora, where there is one. */
  readonly address?: URL | undefined;
  /** An absolute path. It may not exist yet. */
  readonly projectsDir: string;
  /** The last one that was there. */
  readonly seenProjectsDir?: string | undefined;
  readonly osc: OscPorts;
  readonly midi: MidiPorts;
  readonly source: {
    readonly projectsDir: Source;
    readonly osc: { readonly in: Source; readonly out: Source };
  };
}
