/** A kind of file that a take can become. */
export interface RecordingFormat {
  readonly mime: string;
  /** In the list of formats; of two with one label, the first that this browser can record is offered. */
  readonly label: string;
  readonly ext: string;
  readonly description: string;
  /** Recorded as samples and written by `encodeWAV`, and not by the browser's own recorder. */
  readonly ownEncoder?: true;
  /** Some phones and tablets can't play it. */
  readonly isRare?: true;
}

const OWN_WAV: RecordingFormat = {
  mime: "audio/wav",
  label: "WAV",
  ext: ".wav",
  description: "Lossless, in every browser",
  ownEncoder: true,
};

/** The preferred ones first. */
const RECORDING_FORMATS: readonly RecordingFormat[] = [
  { mime: "audio/wav", label: "WAV", ext: ".wav", description: "Lossless (large files)" },
  OWN_WAV,
  {
    mime: "audio/webm;codecs=opus",
    label: "WebM",
    ext: ".webm",
    description: "Opus (small files)",
    isRare: true,
  },
  { mime: "audio/webm", label: "WebM", ext: ".webm", description: "Opus (small files)", isRare: true },
  { mime: "audio/mp4", label: "MP4", ext: ".m4a", description: "AAC (compatible)" },
  { mime: "audio/ogg;codecs=opus", label: "OGG", ext: ".ogg", description: "Open format", isRare: true },
  { mime: "audio/ogg", label: "OGG", ext: ".ogg", description: "Open format", isRare: true },
];

/** What a browser may lack; older ones do, whatever the types say. */
interface Recording {
  readonly isSecureContext: boolean;
  readonly navigator: { readonly mediaDevices?: { readonly getUserMedia?: unknown } };
  readonly MediaRecorder?: { isTypeSupported(mime: string): boolean };
}

const REQUIREMENTS: readonly [reason: string, isMet: (page: Recording) => boolean][] = [
  ["Requires HTTPS (microphone not allowed over HTTP)", (page) => page.isSecureContext],
  ["MediaDevices API not available", ({ navigator }) => Boolean(navigator.mediaDevices)],
  ["getUserMedia not available", ({ navigator }) => Boolean(navigator.mediaDevices?.getUserMedia)],
  ["MediaRecorder not available", (page) => Boolean(page.MediaRecorder)],
];

export function isRecordingSupported(page: Recording = globalThis): boolean {
  return REQUIREMENTS.slice(1).every(([, isMet]) => isMet(page));
}

/** The first thing that is missing. */
export function getRecordingUnsupportedReason(page: Recording = globalThis): string {
  return REQUIREMENTS.find(([, isMet]) => !isMet(page))?.[0] ?? "Unknown";
}

/** What this browser can record, one format for each label. */
export function getSupportedFormats({ MediaRecorder }: Recording = globalThis): readonly RecordingFormat[] {
  if (!MediaRecorder) return [];
  const offered = new Map<string, RecordingFormat>();
  for (const format of RECORDING_FORMATS) {
    if (format.ownEncoder || offered.has(format.label)) continue;
    if (MediaRecorder.isTypeSupported(format.mime)) offered.set(format.label, format);
  }
  return offered.has(OWN_WAV.label) ? [...offered.values()] : [OWN_WAV, ...offered.values()];
}

export function getFormatInfo(mime: string): Pick<RecordingFormat, "ext" | "label"> {
  return RECORDING_FORMATS.find((format) => format.mime === mime) ?? { ext: ".webm", label: "Audio" };
}
