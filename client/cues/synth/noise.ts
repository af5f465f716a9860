/** Seconds after which a noise begins again. */
const LOOP = 2;
/** Seconds in which its end passes into its beginning: a jump would tick with every round. */
const SEAM = 0.05;

const buffers = new Map<string, AudioBuffer>();

/** "white", "pink" with 3 dB less for each octave, or "brown" with 6; made once, and the same for all voices. */
export function noiseBuffer({ sampleRate }: BaseAudioContext, colour: string): AudioBuffer {
  const key = `${colour}_${sampleRate}`;
  const known = buffers.get(key);
  if (known) return known;
  const length = LOOP * sampleRate;
  const seam = Math.floor(SEAM * sampleRate);
  const buffer = new AudioBuffer({ length, sampleRate });
  const samples = buffer.getChannelData(0);
  const next = COLOURS[colour]?.() ?? white;
  for (let index = 0; index < length; index++) samples[index] = next();
  for (let index = 0; index < seam; index++) {
    const share = index / seam;
    samples[index] = samples[index]! * Math.sqrt(share) + next() * Math.sqrt(1 - share);
  }
  let peak = 0;
  for (const sample of samples) peak = Math.max(peak, Math.abs(sample));
  for (let index = 0; index < length; index++) samples[index]! /= peak;
  buffers.set(key, buffer);
  return buffer;
}

const white = (): number => Math.random() * 2 - 1;

const COLOURS: Readonly<Record<string, () => () => number>> = {
  pink() {
    const poles = PINK_POLES.map(([keep, take]) => ({ keep, take, level: 0 }));
    let before = 0;
    return () => {
      const drawn = white();
      let sample = before + 0.5362 * drawn;
      for (const pole of poles) {
        pole.level = pole.keep * pole.level + pole.take * drawn;
        sample += pole.level;
      }
      before = 0.115926 * drawn;
      return sample;
    };
  },
  brown() {
    let level = 0;
    return () => {
      level = (level + 0.02 * white()) / 1.02;
      return level;
    };
  },
};

const PINK_POLES = [
  [0.99886, 0.0555179],
  [0.99332, 0.0750759],
  [0.969, 0.153852],
  [0.8665, 0.3104856],
  [0.55, 0.5329522],
  [-0.7616, -0.016898],
] as const;
