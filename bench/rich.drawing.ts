/*
 * Builds one large SVG score as text, the same on every run because all chance comes from seeded
 * generators. Paths are spread over groups along the length, and photographs and cue rectangles
 * are laid out by plain arithmetic on their index. Pictures are encoded as PNG here and embedded,
 * so the drawing needs no other file.
 */
import { crc32, deflateSync } from "node:zlib";

/** Drawing units. */
const LENGTH = 20_000;
const HEIGHT = 1000;
export const PATHS = 25_000;
const PATHS_IN_GROUP = 50;
const POINTS_IN_PATH = 9;

/** What every group has, in turn: most of them nothing. */
const LOOKS = [
  "",
  'clip-path="url(#oval)"',
  "",
  'style="mix-blend-mode:multiply"',
  "",
  'filter="url(#shadow)"',
  "",
  'mask="url(#fade)"',
  "",
  'opacity="0.7"',
] as const;

const MOVING = ["rotate(dur:9)", "scale([1, 2], dur:5)", "color(hue, dur:7)"] as const;

/** A drawing as composers bring them from their drawing programs: dense, with all that those offer. */
export function richDrawing(): string {
  const groups = Array.from({ length: PATHS / PATHS_IN_GROUP }, (_, index) => {
    // Each group begins 40 units after the last: 500 groups fill the 20,000. Paths start up to 120
    // units further right, so neighbours overlap.
    const left = (index * LENGTH * PATHS_IN_GROUP) / PATHS;
    // The 50 must equal PATHS_IN_GROUP, or seeds would repeat or leave gaps.
    const paths = Array.from({ length: PATHS_IN_GROUP }, (_, path) => pathAt(left, index * 50 + path));
    const look = LOOKS[index % LOOKS.length]!;
    return `<g transform="translate(${left} 0)"><g ${look}>${paths.join("\n")}</g></g>`;
  });
  const photographs = Array.from(
    { length: 20 },
    (_, index) =>
      `<image x="${index * 1000 + 300}" y="${(index % 5) * 130}" width="400" height="300" href="${photograph(index)}"/>`,
  );
  const cues = Array.from({ length: 200 }, (_, index) => {
    // One cue in ten moves: index 5 rotates, 15 scales, 25 changes colour, 35 rotates again.
    const moving = index % 10 === 5 ? MOVING[Math.floor(index / 10) % MOVING.length] : null;
    const cue = moving ?? `osc(addr:note, pitch:${index})`;
    return `<rect x="${index * 100 + 50}" y="${(index * 137) % 900}" width="30" height="30" fill="#c33" data-velmora="${cue}"/>`;
  });
  // SVG paints in document order, so the cues lie on top and the photographs at the bottom.
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${LENGTH} ${HEIGHT}">
<defs>
  <clipPath id="oval"><ellipse cx="60" cy="500" rx="110" ry="480"/></clipPath>
  <filter id="shadow" x="-0.2" y="-0.2" width="1.4" height="1.4"><feGaussianBlur in="SourceAlpha" stdDeviation="6"/><feOffset dx="5" dy="8" result="low"/><feMerge><feMergeNode in="low"/><feMergeNode in="SourceGraphic"/></feMerge></filter>
  <linearGradient id="light" x2="0" y2="1"><stop stop-color="#fff"/><stop offset="1" stop-color="#333"/></linearGradient>
  <mask id="fade"><rect x="-100" width="400" height="1000" fill="url(#light)"/></mask>
</defs>
<g id="photographs">${photographs.join("\n")}</g>
<g id="drawn">${groups.join("\n")}</g>
<g id="cues">${cues.join("\n")}</g>
</svg>`;
}

function pathAt(left: number, seed: number): string {
  const random = randomFrom(seed + 1);
  const number = (limit: number) => (random() * limit).toFixed(3);
  const signed = () => ((random() - 0.5) * 60).toFixed(3);
  const curves = Array.from(
    { length: POINTS_IN_PATH },
    () => `c ${signed()},${signed()} ${signed()},${signed()} ${signed()},${signed()}`,
  );
  // The hue drifts along the score: at left 6000 it lies between 100 and 190.
  const colour = `hsl(${Math.round(left / 60 + random() * 90) % 360},60%,50%)`;
  const look = seed % 3 ? `fill:none;stroke:${colour};stroke-width:1.5` : `fill:${colour};fill-opacity:0.5`;
  return `<path style="${look}" d="M ${number(120)},${number(HEIGHT)} ${curves.join(" ")}"/>`;
}

/** The address of a picture with soft colours and some grain. */
function photograph(seed: number): string {
  const [width, height] = [200, 150];
  const random = randomFrom(seed + 7);
  // Each row is a leading 0, for no PNG filter, and three bytes a pixel: 601 bytes. Sums stay
  // below 220, so no byte wraps around.
  const rows = Array.from({ length: height }, (_, y) =>
    Buffer.from([
      0,
      ...Array.from({ length: width }, (_, x) => [
        (x / width) * 200 + random() * 20,
        (y / height) * 200 + random() * 20,
        ((seed * 40) % 200) + random() * 20,
      ]).flat(),
    ]),
  );
  const head = Buffer.alloc(13);
  head.writeUInt32BE(width, 0);
  head.writeUInt32BE(height, 4);
  // Eight bits a channel and plain RGB, to match the rows; the last three bytes stay 0.
  head.set([8, 2], 8);
  const file = [
    Buffer.from("89504e470d0a1a0a", "hex"),
    chunk("IHDR", head),
    chunk("IDAT", deflateSync(Buffer.concat(rows))),
    chunk("IEND", Buffer.alloc(0)),
  ];
  return `data:image/png;base64,${Buffer.concat(file).toString("base64")}`;
}

function chunk(type: string, content: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type), content]);
  const [length, sum] = [Buffer.alloc(4), Buffer.alloc(4)];
  length.writeUInt32BE(content.length);
  // The checksum covers type and content, whereas the length counts the content alone.
  sum.writeUInt32BE(crc32(body));
  return Buffer.concat([length, body, sum]);
}

/** Random numbers from 0 to 1, in the same order for each seed. */
function randomFrom(seed: number): () => number {
  let state = seed * 2_654_435_761;
  return () => {
    // The final shift keeps the state an unsigned 32-bit number, so the quotient never reaches 1.
    state = (Math.imul(state ^ (state >>> 15), 2_246_822_519) + 0x9e37_79b9) >>> 0;
    return state / 2 ** 32;
  };
}
