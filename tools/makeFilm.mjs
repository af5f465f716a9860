// `node tools/makeFilm.mjs`: makes the film of a demo anew, a morning at sea. Needs ffmpeg.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdir } from "node:fs/promises";
import { dirname } from "node:path";
import { fileURLToPath } from "node:url";

const FILM = fileURLToPath(new URL("../scores/demo-first-light/video/sea.mp4", import.meta.url));
const [WIDTH, HEIGHT, RATE, SECONDS] = [640, 360, 12, 24];
/** Where the sea begins, as a share of the height. */
const HORIZON = 0.56;

const NIGHT = { top: [96, 122, 146], low: [190, 190, 196], sea: [74, 101, 121] };
const DAY = { top: [206, 222, 232], low: [250, 226, 190], sea: [136, 168, 182] };
const SUN = [247, 180, 92];

const mix = (from, to, share) => from.map((value, index) => value + (to[index] - value) * share);
const within01 = (value) => Math.min(1, Math.max(0, value));

/** Each wave runs through whole rounds in the film, so that it loops without a seam. */
const WAVES = [
  { length: 0.31, rounds: 3, height: 0.5 },
  { length: 0.17, rounds: -4, height: 0.3 },
  { length: 0.09, rounds: 7, height: 0.2 },
];

/** The colour at a place of the picture, `x` and `y` from 0 to 1; `t` is how much of the film is over. */
function colourAt(x, y, t) {
  const light = 0.5 - 0.5 * Math.cos(2 * Math.PI * t);
  const sunY = HORIZON + 0.12 - 0.42 * light;
  const [sky, away] = [mix(NIGHT.low, DAY.low, light), Math.hypot((x - 0.62) * (WIDTH / HEIGHT), y - sunY)];
  if (y < HORIZON) {
    const air = mix(mix(NIGHT.top, DAY.top, light), sky, (y / HORIZON) ** 1.6);
    const glow = 0.75 * Math.exp(-((away / 0.22) ** 2)) * light;
    return away < 0.065 ? SUN : mix(air, SUN, glow);
  }
  const depth = (y - HORIZON) / (1 - HORIZON);
  // Far waves are short and close to each other.
  const near = 0.12 + depth;
  const swell = WAVES.reduce(
    (sum, { length, rounds, height }) =>
      sum + height * Math.sin(2 * Math.PI * ((x - 0.5) / (length * near) + depth ** 0.5 * 9 + rounds * t)),
    0,
  );
  const water = mix(mix(NIGHT.sea, DAY.sea, light), sky, 0.55 * (1 - depth) ** 2 + 0.16 * swell);
  const path = Math.exp(-(((x - 0.62) / (0.03 + 0.13 * depth)) ** 2)) * light;
  return mix(water, SUN, within01(path * (0.35 + 0.6 * swell)));
}

await mkdir(dirname(FILM), { recursive: true });
const input = ["-f", "rawvideo", "-pix_fmt", "rgb24", "-s", `${WIDTH}x${HEIGHT}`, "-r", `${RATE}`, "-i", "-"];
const output = [
  "-c:v",
  "libx264",
  "-preset",
  "veryslow",
  "-crf",
  "30",
  "-pix_fmt",
  "yuv420p",
  "-movflags",
  "+faststart",
];
const ffmpeg = spawn("ffmpeg", ["-y", "-loglevel", "error", ...input, ...output, FILM], {
  stdio: ["pipe", "inherit", "inherit"],
});
const frames = RATE * SECONDS;
for (let frame = 0; frame < frames; frame++) {
  const picture = Buffer.alloc(WIDTH * HEIGHT * 3);
  for (let index = 0; index < WIDTH * HEIGHT; index++) {
    const [x, y] = [(index % WIDTH) / WIDTH, Math.floor(index / WIDTH) / HEIGHT];
    picture.set(colourAt(x, y, frame / frames).map(Math.round), index * 3);
  }
  if (!ffmpeg.stdin.write(picture)) await once(ffmpeg.stdin, "drain");
}
ffmpeg.stdin.end();
const [code] = await once(ffmpeg, "close");
if (code === 0) console.log("sea.mp4");
else process.exitCode = 1;
