// Takes the pictures of the help pages and of the website from the running program, for when its looks have changed.
import { spawn } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { chromium } from "playwright-core";
import { ensureBuilt } from "./build.mjs";
import { findChromium } from "./chromium.mjs";

const PORT = 18099;
const root = fileURLToPath(new URL("..", import.meta.url));
const pictures = join(root, "public/docs/src/img");
const landing = join(root, "public/docs/landing");

/**
 * Document order matters here: the large circle is nth=0 for the editor picture, and the three
 * small ones are nth=1 to nth=3 for the group.
 */
const HARBOUR = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 2400 560">
  <rect width="2400" height="560" fill="#fdfbf4"/>
  <path d="M0 430C300 380 500 480 800 430S1300 380 1600 430S2100 480 2400 430" fill="none" stroke="#9dbac7" stroke-width="5"/>
  <circle cx="640" cy="170" r="64" fill="#e7a33e"/>
  <circle cx="900" cy="190" r="15" fill="#c8553d"/><circle cx="960" cy="140" r="15" fill="#c8553d"/><circle cx="1020" cy="210" r="15" fill="#c8553d"/>
</svg>`;
const STAFF = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 3000 700">
  <rect x="60" y="220" width="500" height="96" fill="none" data-velmora="notation(uid:tune, pitches:'D4 F4 A4 D5', clef:treble, key:F, height:96, spacing:96)"/>
</svg>`;

// The server spawned below runs from dist, so the build has to be there first.
await ensureBuilt();
mkdirSync(pictures, { recursive: true });
/**
 * A fresh folder serves as both projects folder and HOME of the server, so a run starts from the
 * same two projects, and the end can delete it whole.
 */
const projects = mkdtempSync(join(tmpdir(), "velmora-pictures-"));
for (const [name, drawing] of [
  ["Harbour", HARBOUR],
  ["Staff", STAFF],
]) {
  mkdirSync(join(projects, name));
  writeFileSync(join(projects, name, "score.svg"), drawing);
}
const server = spawn(process.execPath, [join(root, "dist/server/main.js"), "--osc-in-port", "18098"], {
  env: { ...process.env, VELMORA_PORT: String(PORT), VELMORA_PROJECTS_DIR: projects, HOME: projects },
  stdio: ["ignore", "pipe", "inherit"],
});
// Pages can be opened only once the server has printed "running". The listener stays on afterwards
// and keeps the pipe drained.
await new Promise((resolve) => server.stdout.on("data", (text) => /running/.test(text) && resolve()));
const browser = await chromium.launch({ executablePath: findChromium() });

try {
  const score = await open("?project=Harbour");
  await score.locator("#seek-bar").click({ position: { x: 310, y: 9 } });
  await takeUp(score, "i", "Press an element");
  await pressShape(score, "circle >> nth=0");
  await score.locator("textarea").fill("synth(freq:330, waveform:none)");
  await take(score, "editor");
  await score.getByRole("button", { name: "Done", exact: true }).click();
  await takeUp(score, "g", "Press what belongs");
  for (const nth of [1, 2, 3]) await pressShape(score, `circle >> nth=${nth}`);
  // Clips count in CSS pixels, and pages have a scale of 1.5: 680 by 330 here gives an image of
  // 1020 by 495.
  await take(score, "group", { x: 200, y: 0, width: 680, height: 330 });
  await score.getByRole("button", { name: "Done", exact: true }).click();
  await takeUp(score, "p", "Choose a fader");
  await score.getByText("Upright").click();
  await score.mouse.click(330, 320);
  await score.waitForTimeout(2500);
  await take(score, "faders");

  const staff = await open("?project=Staff");
  await take(staff, "staff", { x: 510, y: 130, width: 440, height: 160 });
  await take(await open("?project=demo-wind&view=controlxy"), "field");
  await take(await open("?view=transport", { height: 300 }), "transport");

  // This comes last because it closes the pages opened above.
  await takeRoom();
} finally {
  // The folder goes last, after the browser and the server that use it have been told to end.
  await browser.close();
  server.kill();
  rmSync(projects, { recursive: true });
}

/** A laptop and a phone in the middle of one piece, by day and in a dark hall. */
async function takeRoom() {
  // Each newPage has a context of its own, so closing the contexts leaves just the laptop and the
  // phone with the server.
  for (const other of browser.contexts()) await other.close();
  const piece = "?project=demo-first-steps";
  const laptop = await open(piece, { width: 1120, height: 630 });
  const phone = await open(piece, { width: 360, height: 640, isMobile: true, hasTouch: true });
  // Browsers hold back the sound, and the page asks for a touch, until there is one.
  await phone.touchscreen.tap(180, 130);
  await laptop.locator("#seek-bar").click({ position: { x: 555, y: 9 } });
  await laptop.click("#toggle-button");
  await laptop.waitForTimeout(5500);
  // Light comes first, as nothing switches the pages back. The piece plays on between the rounds,
  // which write laptop.png and phone.png, then laptop-dark.png and phone-dark.png.
  for (const light of ["", "-dark"]) {
    if (light) for (const page of [laptop, phone]) await page.evaluate("applyDarkMode(true)");
    const shots = Object.entries({ laptop, phone }).map(([name, page]) =>
      page.screenshot({ path: join(landing, `${name}${light}.png`) }),
    );
    // Both screenshots are under way at once, so that the two screens show nearly the same moment
    // of the piece.
    await Promise.all(shots);
  }
}

/**
 * What is left in device is spread last, so it adds to the settings above it or overrides them,
 * the scale included.
 */
async function open(address, { width = 960, height = 540, ...device } = {}) {
  const page = await browser.newPage({ viewport: { width, height }, deviceScaleFactor: 1.5, ...device });
  await page.goto(`http://localhost:${PORT}/${address}`);
  await page.waitForTimeout(3000);
  return page;
}

/**
 * The greeting shows that the key has taken effect; a press on the score before that could miss
 * the tool.
 */
async function takeUp(page, key, greeting) {
  await page.keyboard.press(key);
  await page.getByText(greeting).waitFor();
  await page.waitForTimeout(500);
}

/**
 * Clicks the middle of the shape's box in the viewport: x 100 and width 40 give 120. A shape that
 * isn't visible has no box, and the destructuring throws.
 */
async function pressShape(page, shape) {
  const { x, y, width, height } = await page.locator(`#scoreContainer ${shape}`).boundingBox();
  await page.mouse.click(x + width / 2, y + height / 2);
}

/**
 * Without a clip the picture is the whole viewport. The pause lets the last change settle on the
 * screen.
 */
async function take(page, name, clip) {
  await page.waitForTimeout(800);
  await page.screenshot({ path: join(pictures, `${name}.png`), clip });
}
