/** The sound of a room, made of noise that fades and darkens. */
export interface Room {
  /** Seconds until it has fallen by 60 dB. */
  readonly time: number;
  /** Hz above which the walls swallow. */
  readonly damp: number;
}

/** Natural logarithm of 1000: a fall of 60 dB. */
const FALL = 6.908;
/** Rooms remembered; the longest take 4 MB each. */
const KEPT = 32;

const rooms = new Map<string, AudioBuffer>();

export function makeImpulseResponse({ sampleRate }: BaseAudioContext, { time, damp }: Room): AudioBuffer {
  const length = Math.max(1, Math.floor(sampleRate * time));
  const buffer = new AudioBuffer({ numberOfChannels: 2, length, sampleRate });
  const brightness = 1 - Math.exp((-2 * Math.PI * damp) / sampleRate);
  const decay = Math.exp(-FALL / time / sampleRate);
  for (const channel of [0, 1]) {
    const samples = buffer.getChannelData(channel);
    let smoothed = 0;
    let level = 1;
    for (let index = 0; index < length; index++) {
      smoothed += brightness * (Math.random() * 2 - 1 - smoothed);
      samples[index] = smoothed * level;
      level *= decay;
    }
  }
  return buffer;
}

/** Makes the sound of a room once for all who ask with the same numbers. */
export function impulseResponseOf(audio: BaseAudioContext, room: Room): AudioBuffer {
  const key = `${audio.sampleRate}|${room.time.toFixed(4)}|${room.damp.toFixed(2)}`;
  const buffer = rooms.get(key) ?? makeImpulseResponse(audio, room);
  // The one used last stands last.
  rooms.delete(key);
  rooms.set(key, buffer);
  const [oldest] = rooms.keys();
  if (rooms.size > KEPT && oldest) rooms.delete(oldest);
  return buffer;
}
