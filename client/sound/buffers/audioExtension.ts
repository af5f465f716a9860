const AUDIO_EXTENSIONS = [".wav", ".mp3", ".ogg", ".webm", ".aac", ".flac", ".aiff", ".aif", ".m4a"] as const;

export function hasAudioExtension(path: string): boolean {
  const name = path.toLowerCase();
  return AUDIO_EXTENSIONS.some((extension) => name.endsWith(extension));
}

/** Cues may name a "wav" file without its ending. */
export function ensureAudioExtension(path: string): string {
  return path === "" || hasAudioExtension(path) ? path : `${path}.wav`;
}
