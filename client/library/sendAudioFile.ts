import { explainProxy } from "../core/askServer.ts";

/** What the server has made of a sent file. */
export interface AudioUpload {
  readonly status: number;
  /** Below the project's folder of sounds: where the file is, or the one that has its name already. */
  readonly path?: string;
  readonly exists?: boolean;
  readonly error?: string;
}

interface Place {
  /** Left out: the folder of sounds itself. It need not be there yet. */
  readonly folder?: string;
  /** A taken name gets a number. */
  readonly takesFreeName?: true;
  readonly overwrites?: boolean;
}

/** A dead line tells nobody that it is dead. */
const SILENCE_MS = 20_000;
/** An old memory card takes a second for 10 MB, and the server answers when all is on the disk. */
const WRITTEN_BYTES_PER_MS = 10_000;

/** Sends a sound file into the folder of a project. Fails when the server cannot be reached or understood. */
export function sendAudioFile(project: string, file: File, place: Place): Promise<AudioUpload> {
  const form = new FormData();
  form.append("audio", file);
  if (place.overwrites) form.append("overwrite", "true");
  const query = place.folder === undefined ? "" : `?subdir=${encodeURIComponent(place.folder)}`;
  const free = place.takesFreeName ? `${query ? "&" : "?"}autoIncrement=true` : "";

  const patience = SILENCE_MS + file.size / WRITTEN_BYTES_PER_MS;

  return new Promise((resolve, reject) => {
    // Unlike `fetch`, it says that something is still going out.
    const request = new XMLHttpRequest();
    let silence: ReturnType<typeof setTimeout> | undefined;
    const listen = () => {
      clearTimeout(silence);
      silence = setTimeout(() => request.abort(), patience);
    };
    const fail = () => reject(new Error("The server does not answer."));
    request.upload.addEventListener("progress", listen);
    request.addEventListener("loadend", () => clearTimeout(silence));
    request.addEventListener("error", fail);
    request.addEventListener("abort", fail);
    request.addEventListener("load", () => {
      try {
        resolve({ ...JSON.parse(request.responseText), status: request.status });
      } catch {
        const { status } = request;
        const error = explainProxy(status);
        if (error) resolve({ status, error });
        else reject(new Error("The server's answer could not be read."));
      }
    });
    request.open("POST", `/api/upload-audio/${encodeURIComponent(project)}${query}${free}`);
    request.send(form);
    listen();
  });
}

export function isStored({ status }: AudioUpload): boolean {
  return status >= 200 && status < 300;
}
