export interface ServerConfig {
  readonly projectsDir: string;
  /** The projects folder is not there, as on an unplugged disk. */
  readonly isAway?: boolean;
  /** Where projects go when nobody chooses another folder. */
  readonly defaultDir: string;
  /** False on every machine but the server's own. */
  readonly canEdit: boolean;
  /** The environment names the projects folder. */
  readonly envLocked: boolean;
  /** False until somebody has chosen a projects folder. */
  readonly chosen: boolean;
  readonly osc: OscSettings;
}

export interface OscSettings {
  readonly in: number;
  readonly out: readonly { readonly host: string; readonly port: number }[];
  /** False while another program has the listening port. */
  readonly isHeard?: boolean;
  /** Where each setting comes from: "flag" and "env" fix it while this server runs. */
  readonly source: { readonly in: string; readonly out: string };
}
