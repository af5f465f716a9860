import type { OscPorts, Settings } from "./settings.ts";
import { type StoredSettings, storeSettings } from "./settingsFile.ts";

/** The settings as they stand now. What a person changes holds at once and is kept for the next start. */
export class RunningSettings {
  current: Settings;
  private readonly file: string | undefined;
  /** Each change keeps what the one before has written. */
  private lastStore: Promise<void> = Promise.resolve();

  /** Without a file, changes last as long as the server. */
  constructor(initial: Settings, file: string | undefined) {
    this.current = initial;
    this.file = file;
  }

  async chooseProjectsDir(projectsDir: string): Promise<void> {
    const source = { ...this.current.source, projectsDir: "file" as const };
    this.current = { ...this.current, projectsDir, source };
    await this.store({ projectsDir });
  }

  /** Where that cannot be written, an unplugged disk is only known as long as this server runs. */
  async rememberProjectsDir(seenProjectsDir: string): Promise<void> {
    await this.store({ seenProjectsDir }).catch(() => {});
  }

  async chooseOsc(changes: Partial<OscPorts>): Promise<void> {
    const { osc, source } = this.current;
    const from = {
      in: changes.in === undefined ? source.osc.in : ("file" as const),
      out: changes.out === undefined ? source.osc.out : ("file" as const),
    };
    this.current = { ...this.current, osc: { ...osc, ...changes }, source: { ...source, osc: from } };
    await this.store({ osc: { in: changes.in, out: changes.out?.map((place) => ({ ...place })) } });
  }

  private async store(changes: StoredSettings): Promise<void> {
    const { file } = this;
    if (!file) return;
    const store = this.lastStore.then(() => storeSettings(file, changes));
    this.lastStore = store.catch(() => {});
    await store.catch((error) => {
      console.error(`[settings] ${file} cannot be written:`, error);
      throw new Error("This holds now, but not at the next start: the settings file cannot be written.");
    });
  }
}
