/*
 * Edits cues through the page's own editor and compares three places: the editor's field and
 * messages, the score file on disk, and a second page that stands for a player. File comparisons
 * are mostly exact, because a save may touch nothing but the cue. The helpers follow the order of
 * use: enter a page, take the tool, choose an element, write and save. Other tests write the score
 * file directly, as a drawing program would, and check what becomes of cues, drafts and groups.
 * The stage, with its projects, is new for each test.
 */
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test } from "vitest";
import { encodeWAV } from "../client/library/recorder/encodeWAV.ts";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
});
afterEach(() => stage.close());
afterAll(closeBrowser);

/** As Inkscape saves it. */
const SCORE = `<?xml version="1.0" encoding="UTF-8" standalone="no"?>
<!-- Created with Inkscape (http://www.inkscape.org/) -->
<svg
   width="2000mm"
   height="200mm"
   viewBox="0 0 2000 200"
   id="svg5"
   xmlns:inkscape="http://www.inkscape.org/namespaces/inkscape"
   xmlns="http://www.w3.org/2000/svg">
  <g
     inkscape:label="Ebene 1"
     inkscape:groupmode="layer"
     id="layer1">
    <rect
       style="fill:none;stroke:#a00"
       id="rect1"
       width="60"
       height="40"
       x="20"
       y="30"
       data-velmora="osc(addr:bell)" />
    <text
       xml:space="preserve"
       id="text2"
       x="20"
       y="120">Vor &amp; zurück</text>
    <g
       id="g3"
       data-velmora="propagate(osc(addr:drop, pitch:\${1}), irnd(60,60))">
      <circle
         id="c4"
         cx="110"
         cy="100"
         r="10" />
      <circle
         id="c5"
         cx="140"
         cy="100"
         r="10" />
    </g>
    <circle
       id="osc(addr:old)"
       cx="120"
       cy="50"
       r="10" />
  </g>
</svg>
`;

/**
 * The backslash keeps \${1} from being filled in here, so the cue contains it literally. Both
 * limits of irnd are 62, which makes the random pitch predictable: tests can wait for pitch:62.
 */
const RAIN = `propagate(osc(addr:rain, pitch:\${1}), irnd(62,62))`;

const savedScore = () => readFile(join(stage.projectsDir, "piece/score.svg"), "utf8");
const field = "#dsl-inspector textarea";
const say = (page: Page, text: string) => page.locator("#dsl-inspector-message", { hasText: text }).waitFor();

async function enter(): Promise<Page> {
  const page = await stage.open("?project=piece");
  await page.waitForSelector("#velmora-loader:not(.visible)", { state: "attached" });
  return page;
}

/** It comes with its first use. */
async function takeTool(page: Page, key: "i" | "g"): Promise<void> {
  await page.keyboard.press(key);
  await page.waitForSelector("#dsl-inspector-bar");
}

/**
 * Some ids contain brackets and colons, which a # selector would not take unescaped, so the id is
 * matched as an attribute. The click goes to the middle of the box with the bare mouse, so it
 * meets whatever the page has put there.
 */
async function choose(page: Page, id: string): Promise<void> {
  const box = await page.locator(`[id="${id}"]`).boundingBox();
  if (!box) throw new Error(`${id} is not on the screen`);
  await page.mouse.click(box.x + box.width / 2, box.y + box.height / 2);
}

async function write(page: Page, id: string, cue: string): Promise<void> {
  await choose(page, id);
  // The keys belong to the field from now on.
  await page.locator(`${field}:focus`).waitFor();
  // These keys go to whatever has the focus, which is why the field's focus is awaited first.
  // insertText then enters the cue as one piece without key presses, so no shortcut of the page
  // can react to its letters.
  await page.keyboard.press("ControlOrMeta+a");
  await page.keyboard.insertText(cue);
  await page.click("#dsl-inspector .button--primary");
  await say(page, "Saved");
}

test("a composer's cues come into the file and to every screen, while the room plays on", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": SCORE }, { duration_minutes: 5 });
  const [composer, player] = [await enter(), await enter()];
  // A mark on the window disappears with a reload. Finding it at the end shows that the pages took
  // the changes in without loading again.
  for (const page of [composer, player]) await page.evaluate(() => Reflect.set(globalThis, "stayed", true));
  await player.click("#toggle-button");
  await takeTool(composer, "i");

  // A tablet writes its own quotes.
  await write(composer, "rect1", "osc(addr:gong, say:“a & b”)");
  // A group is edited by its template, wherever it is pressed.
  await write(composer, "c5", RAIN);
  // This cue has no attribute of its own but is the element's id, and has to be saved there.
  await write(composer, "osc(addr:old)", "osc(addr:new)");

  // Matches an id or data-velmora attribute with the space before it, but only if its value has an
  // opening bracket. id="rect1" therefore stays in the text and is compared with the rest.
  const cues = /\s+(?:data-velmora|id)="[^"]*\([^"]*"/g;
  const saved = await savedScore();
  // Without its cues the file has to equal the original character by character, with the line
  // breaks inside tags and the &amp;amp; in the text.
  expect(saved.replaceAll(cues, "")).toBe(SCORE.replaceAll(cues, ""));
  // The curly quotes have become straight ones, and both quotes and ampersand are escaped for the
  // attribute.
  expect(saved.match(cues)?.map((cue) => cue.trim())).toEqual([
    'data-velmora="osc(addr:gong, say:&quot;a &amp; b&quot;)"',
    `data-velmora="${RAIN}"`,
    'id="osc(addr:new)"',
  ]);
  for (const page of [composer, player]) {
    // The circle is only a child of the edited group, so it shows that the template was dealt out
    // again with its number filled in.
    await page.waitForSelector('#c4[data-velmora*="addr:rain, pitch:62"]');
    await page.waitForSelector('#rect1[data-velmora*="gong"]');
    await page.waitForSelector('[id="osc(addr:new)"]');
    expect(
      await page.evaluate(() => [Reflect.get(globalThis, "stayed"), Reflect.get(globalThis, "isPlaying")]),
    ).toEqual([true, true]);
  }
});

test("on a locked device the editor rests, by its key as in the menu", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": SCORE });
  const page = await enter();
  // Takes the direct child of the submenu whose own text begins with the entry's name, and not a
  // container around it.
  const entry = page
    .locator("#tools-submenu", { hasText: "Cue editor" })
    .locator(":scope > *", { hasText: /^Cue editor/ });
  const openMenu = () => page.click("#hamburger-dropdown > button");
  await page.evaluate("lockTransport()");
  await page.keyboard.press("i");
  await openMenu();
  expect(await entry.getAttribute("aria-disabled")).toBe("true");
  // Sends the event without the checks that Playwright's click makes first, so it arrives although
  // the entry is marked as disabled.
  await entry.dispatchEvent("click");
  await openMenu();
  await page.evaluate("unlockTransport()");
  await openMenu();
  // Counted after unlocking, so neither the key nor the click may have been kept for later.
  expect(await page.locator("#dsl-inspector-bar").count()).toBe(0);
  await entry.dispatchEvent("click");
  await page.waitForSelector("#dsl-inspector-bar");
});

test("neither a cut line nor another composer costs a text", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": SCORE });
  const [one, other] = [await enter(), await enter()];
  for (const page of [one, other]) await takeTool(page, "i");
  await choose(one, "rect1");
  // This draft starts from the cue as it was before the other composer saves, and is not saved
  // itself.
  await one.fill(field, "osc(addr:mine)");

  await write(other, "rect1", "osc(addr:theirs)");
  await one.click("#dsl-inspector .button--primary");
  await say(one, "Somebody has changed this cue to “osc(addr:theirs)”");
  // The refused save has changed neither side: the file keeps the other's cue and the field keeps
  // the draft.
  expect(await savedScore()).toContain("osc(addr:theirs)");
  expect(await one.inputValue(field)).toBe("osc(addr:mine)");

  await one.context().setOffline(true);
  await one.click("#dsl-inspector .button--primary");
  await say(one, "Not saved: The server does not answer.");
  await one.context().setOffline(false);
  // The draft has reached no file so far, so the page itself has to bring it back after the
  // reload.
  await one.reload();
  await one.waitForSelector("#velmora-loader:not(.visible)", { state: "attached" });
  await takeTool(one, "i");
  await choose(one, "rect1");
  expect(await one.inputValue(field)).toBe("osc(addr:mine)");
  // The composer has been told of the other cue by now, and may save over it.
  await one.click("#dsl-inspector .button--primary");
  await say(one, "Saved");
  expect(await savedScore()).toContain("osc(addr:mine)");

  // A drawing program brings the score anew.
  await one.fill(field, "osc(addr:next)");
  // Only a colour changes, so the new drawing still has the element that the draft belongs to.
  await writeFile(join(stage.projectsDir, "piece/score.svg"), (await savedScore()).replace("#a00", "#0a0"));
  await one.waitForSelector('#rect1[style*="#0a0"]');
  // Loading the new drawing must neither close the editor nor empty its field.
  await one.waitForSelector("#dsl-inspector:not([hidden])");
  expect(await one.inputValue(field)).toBe("osc(addr:next)");
  await one.click("#dsl-inspector-bar >> text=Done");
  await one.locator("#velmora-notice", { hasText: "“rect1” is not saved yet" }).waitFor();
});

test("an undone save leaves the hand at the element that it has gone on to", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": SCORE });
  const page = await enter();
  await takeTool(page, "i");
  await write(page, "rect1", "osc(addr:gong)");
  await choose(page, "text2");
  // This draft belongs to another element than the save that is undone next.
  await page.fill(field, "osc(addr:words)");
  await page.click("text=Undo last save");
  await say(page, "The last save is undone");
  // The undo concerns rect1 alone: the field keeps the draft for text2, and the next save goes to
  // text2.
  expect(await page.inputValue(field)).toBe("osc(addr:words)");
  await page.click("#dsl-inspector .button--primary");
  await say(page, "Saved");
  const saved = await savedScore();
  // [^>]* cannot leave the tag, so the cue is sure to stand on the element with that id.
  expect(saved).toMatch(/id="rect1"[^>]*data-velmora="osc\(addr:bell\)"/);
  expect(saved).toMatch(/id="text2"[^>]*data-velmora="osc\(addr:words\)"/);
});

test("what a drawing program has saved its older copy over is saved again in the same words", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": SCORE });
  const composer = await enter();
  await takeTool(composer, "g");
  for (const id of ["osc(addr:old)", "text2"]) await choose(composer, id);
  await composer.click("text=Group…");
  await composer.fill("#group-dialog input", "pair");
  await composer.fill("#group-dialog textarea", "propagate(osc(addr:pair))");
  await composer.click("#group-dialog .button--primary");
  await composer.waitForSelector("#dsl-inspector:not([hidden])");
  await composer.waitForSelector("#velmora-undo-group");
  await write(composer, "rect1", "osc(addr:gong)");
  await write(composer, "c4", RAIN);
  // Saving rect1 twice makes no third cue. The message below counts 2, one for rect1 with its
  // latest words and one for the group around c4.
  await write(composer, "rect1", "osc(addr:gong, pitch:y)");
  await composer.keyboard.press("Escape");
  await composer.keyboard.press("p");
  await composer.fill('#fader-shelf input[placeholder="fader"]', "tide");
  await composer.click("text=Upright");
  await composer.mouse.click(1000, 300);
  const shelf = composer.locator("#fader-shelf");
  await shelf.getByText("“tide” stands on every screen").waitFor();

  // Once as it was, and once with another name for a shape.
  for (const older of [SCORE, SCORE.replace('"rect1"', '"sun"')]) {
    // Each round takes the file as it stands with everything saved, since that is what "Save
    // again" has to reproduce.
    const before = await savedScore();
    await writeFile(join(stage.projectsDir, "piece/score.svg"), older);
    await composer.getByText("A group, 2 cues and a fader saved in this score").waitFor();
    await shelf.getByText("“tide” has gone").waitFor();
    // The group is no longer in the file, so the offer to undo it has to go as well.
    await composer.waitForSelector("#velmora-undo-group", { state: "detached" });
    await composer.click("#velmora-lost-cues >> text=Save again");
    // In the second round the shape is called "sun" in the older copy. Its cue still has to find
    // it, and everything else has to be as before, down to the character.
    await expect.poll(savedScore).toBe(before.replace('"rect1"', older === SCORE ? '"rect1"' : '"sun"'));
    await composer.waitForSelector('#score [data-velmora="osc(addr:gong, pitch:y)"]');
    await composer.waitForSelector("#pair");
    await composer.waitForSelector("#tide");
  }

  await choose(composer, "sun");
  // The s flag lets the dot cross line breaks, as the tag is spread over several lines. The lazy
  // match ends at the first closing bracket.
  await writeFile(join(stage.projectsDir, "piece/score.svg"), SCORE.replace(/<rect.*?>/s, ""));
  await say(composer, "It is not in the drawing any more");
  // With its element gone the cue has no place to return to, so the message quotes it and tells
  // which version still has it.
  await composer.getByText(/cannot be brought back.*: “osc\(addr:gong, pitch:y\)”.*kept Today \d/).waitFor();
});

test("of cues that were written over, everybody is told, until somebody has decided", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": SCORE });
  const composer = await enter();
  await takeTool(composer, "i");
  await write(composer, "rect1", "osc(addr:gong)");
  // No page is open while the file is written over, so no page can remember the lost cue.
  await composer.context().close();
  await writeFile(join(stage.projectsDir, "piece/score.svg"), SCORE);
  // The restart empties the server's memory as well. What is told afterwards can only come from
  // what was stored.
  await stage.restartServer();

  const [one, other] = [await enter(), await enter()];
  await other.locator("#velmora-lost-cues").waitFor();
  const { versions } = await (await fetch(`${stage.address}api/versions/piece`)).json();
  const newest = await fetch(`${stage.address}scores/piece/versions/${encodeURIComponent(versions[0].file)}`);
  // The text that was written over has been kept as the newest version.
  expect(await newest.text()).toContain("osc(addr:gong)");
  // While the piece plays the notice is out of sight. It returns when playing stops, as the click
  // below needs it.
  await one.keyboard.press("Space");
  await other.locator("#velmora-lost-cues").waitFor({ state: "hidden" });
  await one.keyboard.press("Space");
  await one.click("#velmora-lost-cues >> text=Leave it so");
  // "detached" asks for more than "hidden" above: the decision removes the notice from the other
  // page's document too.
  await other.locator("#velmora-lost-cues").waitFor({ state: "detached" });
});

test("what goes with an earlier version is no loss", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": SCORE });
  const [composer, other] = [await enter(), await enter()];
  await takeTool(composer, "i");
  await write(composer, "rect1", "osc(addr:gong)");
  // The other page has to have the new cue first, or finding the old one later would prove
  // nothing.
  await other.waitForSelector('#rect1[data-velmora="osc(addr:gong)"]');
  const { versions } = await (await fetch(`${stage.address}api/versions/piece`)).json();
  // waitForResponse notices only answers that come after the call, so it has to be listening
  // before the restore is asked for.
  const asked = [composer, other].map((page) => page.waitForResponse(/api.lost-cues/));
  await fetch(`${stage.address}api/versions/piece/restore`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify({ file: versions[0].file }),
  });
  for (const page of [composer, other]) await page.waitForSelector('#rect1[data-velmora="osc(addr:bell)"]');
  for (const answer of await Promise.all(asked)) expect(await answer.json()).toEqual({ ok: true, lost: [] });
  // Counting without waiting is enough here, since both pages have received their empty lists
  // already.
  for (const page of [composer, other]) expect(await page.locator("#velmora-lost-cues").count()).toBe(0);
});

test("a sound's extent that is dragged stands in its cue, and its line in the file", async () => {
  const sound = `<rect id="sound" data-velmora="audio(src:a.wav, extent:100)" x="20" y="50" width="50" height="40"/>`;
  await writeProject(stage.projectsDir, "piece", { "score.svg": drawing(2000, 200, sound) });
  const [composer, player] = [await enter(), await enter()];
  await player.evaluate(() => Reflect.set(globalThis, "stayed", true));
  await takeTool(composer, "i");
  const end = await composer.locator(".dsl-extent-hit").boundingBox();
  if (!end) throw new Error("The extent has no end on the screen");
  // The handle is gripped in its middle, and the distance of the drag is counted from there.
  const [x, y] = [end.x + end.width / 2, end.y + end.height / 2];
  await composer.mouse.move(x, y);
  await composer.mouse.down();
  // At 3.5 px for a unit of the drawing.
  await composer.mouse.move(x + 70, y, { steps: 4 });
  await composer.mouse.up();
  await say(composer, "Saved");
  // 70 px at 3.5 px for a unit are 20 units, so an extent of 100 becomes 120. The line that
  // belongs to the sound stands before it in the file, in a group that names it.
  await expect.poll(savedScore).toMatch(/<g [^>]*data-extent-for="sound".*<rect id="sound" .*extent:120\)"/s);
  await player.waitForSelector('#sound[data-velmora*="extent:120"]');
  expect(await player.evaluate(() => Reflect.get(globalThis, "stayed"))).toBe(true);
});

/** As Illustrator saves it: few elements have an id. */
const NAMELESS = `<?xml version="1.0" encoding="UTF-8"?>
<svg id="Layer_1" data-name="Layer 1" xmlns="http://www.w3.org/2000/svg" version="1.1" viewBox="0 0 2000 200">
  <defs>
    <style>
      .st0 { fill: #a00; }
    </style>
  </defs>
  <rect class="st0" x="20" y="30" width="60" height="40"/>
  <rect class="st0" x="120" y="30" width="60" height="40" data-velmora="rotate(dur:4)"/>
</svg>
`;

test("an element without an id gets one with its first cue, on every screen while the room plays on", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": NAMELESS }, { duration_minutes: 5 });
  const [composer, player] = [await enter(), await enter()];
  for (const page of [composer, player]) await page.evaluate(() => Reflect.set(globalThis, "stayed", true));
  await takeTool(composer, "i");
  // The first rectangle gets its first cue and the second has its cue replaced, but neither has an
  // id yet.
  for (const [index, cue] of ["osc(addr:gong)", "rotate(dur:2)"].entries()) {
    // Without ids, the elements can only be found by their order.
    const box = await composer.locator("#score rect").nth(index).boundingBox();
    if (!box) throw new Error("The element is not on the screen");
    await composer.mouse.click(box.x + box.width / 2, box.y + box.height / 2);
    await composer.fill(field, cue);
    await composer.click("#dsl-inspector .button--primary");
    await say(composer, "Saved");
    // The active choice is labelled with the cue's name and the kind of shape, such as "osc ·
    // rectangle".
    expect(await composer.textContent(".cue-choices .active")).toBe(`${cue.split("(")[0]} · rectangle`);
  }

  const added = / id="(vlm-\w{6})"/g;
  const saved = await savedScore();
  const ids = Array.from(saved.matchAll(added), ([, id]) => id);
  expect(ids).toHaveLength(2);
  // Once the two new ids are taken out, only the added cue and the changed number may differ.
  // replace changes just the first match, and that is the first rectangle, as the second has its
  // cue before the closing bracket.
  expect(saved.replaceAll(added, "")).toBe(
    NAMELESS.replace('height="40"/>', 'height="40" data-velmora="osc(addr:gong)"/>').replace(
      "dur:4",
      "dur:2",
    ),
  );
  for (const page of [composer, player]) {
    // The ids come from the saved file, so this also shows that every page uses the same ones and
    // makes none up for itself.
    await page.waitForSelector(`#${ids[0]}[data-velmora="osc(addr:gong)"]`);
    await page.waitForSelector(`#${ids[1]}[data-velmora="rotate(dur:2)"]`);
    expect(await page.evaluate(() => Reflect.get(globalThis, "stayed"))).toBe(true);
  }
});

test("each of several elements with one id has a cue of its own, on every screen while the room plays on", async () => {
  // Gives both rectangles the same id, so an id alone no longer tells which one is meant.
  const twins = NAMELESS.replaceAll('class="st0" x', 'id="Rectangle" class="st0" x');
  await writeProject(stage.projectsDir, "piece", { "score.svg": twins }, { duration_minutes: 5 });
  const [composer, player] = [await enter(), await enter()];
  await player.evaluate(() => Reflect.set(globalThis, "stayed", true));
  await takeTool(composer, "i");
  const second = await composer.locator("#score rect").nth(1).boundingBox();
  if (!second) throw new Error("The element is not on the screen");
  await composer.mouse.click(second.x + 20, second.y + 20);
  await composer.fill(field, "osc(addr:gong)");
  await composer.click("#dsl-inspector .button--primary");
  await say(composer, "Saved");
  // The first rectangle has the same id and must still be without a cue.
  expect(await savedScore()).toBe(twins.replace("rotate(dur:4)", "osc(addr:gong)"));
  await player.waitForSelector('#score rect[data-velmora="osc(addr:gong)"]');
  expect(await player.evaluate(() => Reflect.get(globalThis, "stayed"))).toBe(true);
});

test("a ready-made fader stands on every screen while the room plays on, and can be taken away again", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": NAMELESS }, { duration_minutes: 5 });
  const [composer, player] = [await enter(), await enter()];
  await player.evaluate(() => Reflect.set(globalThis, "stayed", true));
  await composer.keyboard.press("p");
  await composer.fill('#fader-shelf input[placeholder="fader"]', "tide");
  await composer.click("text=Upright");
  await composer.mouse.click(1000, 300);
  const fader = await player.waitForSelector("#tide");
  await composer.waitForSelector("#tide");
  const places = [composer, player].map((page) => page.locator("#tide").boundingBox());
  const [own, theirs] = await Promise.all(places);
  // Within half a pixel, both pages show the fader in the same place.
  expect(own?.x).toBeCloseTo(theirs?.x ?? 0, 0);

  // What a hand does on one screen, all show.
  if (!own) throw new Error("The fader is not on the screen");
  await composer.mouse.move(own.x + own.width / 2, own.y + own.height / 2);
  await composer.mouse.down();
  await composer.mouse.move(1000, 300, { steps: 4 });
  await composer.mouse.up();
  // The drag was made on the composer's page and is measured on the player's, so it takes a moment
  // to arrive.
  await expect.poll(async () => (await fader.boundingBox())?.y).toBeLessThan(own.y - 50);

  await composer.click("text=Take the last one away");
  await player.waitForSelector("#tide", { state: "detached" });
  // Taking the fader away may leave blank lines behind. Runs of line breaks are therefore reduced
  // to one, and the rest has to match exactly.
  expect((await savedScore()).replaceAll(/\n+/g, "\n")).toBe(NAMELESS);
  expect(await player.evaluate(() => Reflect.get(globalThis, "stayed"))).toBe(true);
});

test("what is pressed becomes a group, and its cue is edited next", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": SCORE });
  const [composer, player] = [await enter(), await enter()];
  await takeTool(composer, "g");
  // The second press on text2 takes it out of the selection again, so only two shapes are grouped.
  for (const id of ["osc(addr:old)", "text2", "rect1", "text2"]) await choose(composer, id);
  await composer.click("text=Group…");
  await composer.fill("#group-dialog input", "pair");
  await composer.fill("#group-dialog textarea", RAIN);
  await composer.click("#group-dialog .button--primary");

  await composer.waitForSelector("#dsl-inspector:not([hidden])");
  expect(await composer.inputValue(field)).toBe(RAIN);
  // The shapes stand in the group in the order of the file, rect1 first, although they were
  // pressed the other way round. No text may stand between them.
  expect(await savedScore()).toMatch(
    /<g id="pair" data-velmora="propagate[^"]*">\s*<rect[^>]*id="rect1"[^>]*>\s*<circle[^>]*id="osc/,
  );
  await player.waitForSelector('#pair #rect1[data-velmora*="addr:rain, pitch:62"]');

  await composer.click("#velmora-undo-group >> text=Undo");
  await player.waitForSelector("#pair", { state: "detached" });
  await composer.waitForSelector("#dsl-inspector", { state: "hidden" });
  // Undoing the group restores the whole file, including the spaces and line breaks that the group
  // had changed.
  expect(await savedScore()).toBe(SCORE);
});

test("a line is picked for its cue by a press beside it, and gets an id for that", async () => {
  // The path has no id, and a cue can name it only by one.
  const score = NAMELESS.replace("</svg>", `  <path d="M20 150H200"/>\n</svg>`);
  await writeProject(stage.projectsDir, "piece", { "score.svg": score });
  const composer = await enter();
  await takeTool(composer, "i");
  const [shape, line] = await Promise.all(
    ["rect", "path"].map((kind) => composer.locator(`#score > ${kind}`).first().boundingBox()),
  );
  if (!shape || !line) throw new Error("The drawing is not on the screen");
  await composer.mouse.click(shape.x + 20, shape.y + 20);
  await composer.fill(field, "o2p(dur:4)");
  await composer.click("text=Pick path…");
  // Presses 12 px below the line, as hardly anybody hits a thin line exactly.
  await composer.mouse.click(line.x + line.width / 2, line.y + 12);
  await expect.poll(() => composer.inputValue(field)).toMatch(/^o2p\(dur:4, path:vlm-\w{6}\)$/);
  const [id] = /vlm-\w{6}/.exec(await composer.inputValue(field)) ?? [];
  // The path's id is in the file already, although the cue that refers to it has not been saved.
  expect(await savedScore()).toContain(`<path d="M20 150H200" id="${id}"/>`);
});

test("a cue is chosen by what it does, and its sound comes from the composer's own device", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": SCORE });
  // 8000 × 27 samples at 8000 a second make 27 s of silence.
  const sound = Buffer.from(await encodeWAV([new Float32Array(8000 * 27)], 8000).arrayBuffer());
  const composer = await enter();
  await takeTool(composer, "i");
  await choose(composer, "rect1");
  await composer.fill(field, "");
  await composer.getByLabel("Add a cue").selectOption({ label: "audio: Plays a sound file" });
  // The wait for the file chooser has to begin before the click that opens it, or the event could
  // be missed.
  const [chooser] = await Promise.all([
    composer.waitForEvent("filechooser"),
    composer.click("text=Sound file…"),
  ]);
  await chooser.setFiles({ name: "Große Glocke.wav", mimeType: "audio/wav", buffer: sound });
  // 27 seconds of a score that takes ten minutes for its 2000 units.
  const whole = /^audio\(src:["']Große Glocke\.wav["'], .*extent:9[01]\)$/;
  // 2000 units in 600 s are 3⅓ a second, and 27 s of them make 90. The pattern leaves room for a
  // length rounded up to 91.
  await expect.poll(() => composer.inputValue(field)).toMatch(whole);
  // The file keeps its name, with the space and the ß, and each of its bytes.
  expect(await readFile(join(stage.projectsDir, "piece/audio/Große Glocke.wav"))).toEqual(sound);

  // The help's example would cover half of a drawing in millimetres.
  await composer.fill(field, "");
  await composer.getByLabel("Add a cue").selectOption("notation");
  expect(await composer.inputValue(field)).toContain("height:13, spacing:13");
  // It would end itself.
  await composer.fill(field, "");
  await composer.getByLabel("Add a cue").selectOption("stop");
  // A stop that named the element it stands on would be aimed at itself.
  expect(await composer.inputValue(field)).not.toContain("rect1");
});

/** How Illustrator saves layers that are called like cues: in a file of its own, and by its export. */
const LAYERS = drawing(
  2000,
  200,
  `<g id="osc_x28_addr_x3A_my_x5F_bell_x29__1_"><rect x="20" y="30" width="60" height="40"/></g>
  <g id="osc_addr_drop_" data-name="osc(addr:drop)"><rect x="120" y="30" width="60" height="40"/></g>`,
);

test("cues that are layers' names in Illustrator are changed there, and come to every screen", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": LAYERS });
  const [composer, player] = [await enter(), await enter()];
  await takeTool(composer, "i");
  // The first cue is read from an escaped id, without the number at its end. The second comes from
  // data-name, as its id has lost the brackets.
  for (const [index, cue] of ["osc(addr:my_bell)", "osc(addr:drop)"].entries()) {
    const box = await composer.locator("#score rect").nth(index).boundingBox();
    if (!box) throw new Error("The element is not on the screen");
    await composer.mouse.click(box.x + box.width / 2, box.y + box.height / 2);
    expect(await composer.inputValue(field)).toBe(cue);
    // The player's page carries the cue as data-velmora, although the file has it only as a name.
    await player.waitForSelector(`#score g[data-velmora="${cue}"]`);
    await composer.fill(field, `osc(addr:new${index})`);
    await composer.click("#dsl-inspector .button--primary");
    await say(composer, "Saved");
    await player.waitForSelector(`#score g[data-velmora="osc(addr:new${index})"]`);
  }
  // The new cue is written as the plain id. The old data-name is gone from the second group, where
  // it would contradict the new id.
  expect((await savedScore()).match(/<g [^>]*>/g)).toEqual([
    '<g id="osc(addr:new0)">',
    '<g id="osc(addr:new1)">',
  ]);
  await composer.fill(field, "");
  await composer.click("#dsl-inspector .button--primary");
  await say(composer, "Saved");
  // An emptied cue must not come back from either of the names that the group has had.
  expect(await savedScore()).not.toMatch(/drop|new1/);
});

/** As "Layers and Objects" and "Object Properties" of Inkscape write what somebody has typed there. */
const LABELLED = `<svg xmlns="http://www.w3.org/2000/svg" xmlns:inkscape="http://www.inkscape.org/namespaces/inkscape" viewBox="0 0 2000 200">
  <rect id="rect1" inkscape:label="osc(addr:bell)" x="20" y="30" width="60" height="40"/>
  <rect id="osc_addr:drop_" x="120" y="30" width="60" height="40"/>
  <rect id="osc_addr:my_drop_" x="220" y="30" width="60" height="40"/>
  <rect id="rect4" inkscape:label="osc(addr:none)" data-velmora="osc(addr:own)" x="320" y="30" width="60" height="40"/>
</svg>`;

test("cues that are names in Inkscape's list of objects play, and are changed there", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": LABELLED });
  const [composer, player] = [await enter(), await enter()];
  // The third id has one underscore more than the second, and is reported to the composer instead
  // of being turned into a cue.
  await composer.getByText("“osc_addr:my_drop_” was a cue before the drawing program").waitFor();
  const cues = () =>
    player.evaluate(() =>
      Array.from(document.querySelectorAll("#score rect"), (each) => each.getAttribute("data-velmora")),
    );
  // In the order of the file: a cue from a label, one from an id, none for the doubtful id, and
  // for the last its own attribute, which goes before its label.
  expect(await cues()).toEqual(["osc(addr:bell)", "osc(addr:drop)", null, "osc(addr:own)"]);
  await takeTool(composer, "i");
  await write(composer, "rect1", "osc(addr:gong)");
  // The cue came from the label, so the label is changed and no data-velmora is added beside it.
  expect(await savedScore()).toBe(LABELLED.replace("addr:bell", "addr:gong"));
  await expect.poll(cues).toContain("osc(addr:gong)");
  await writeFile(join(stage.projectsDir, "piece/score.svg"), LABELLED.replace("addr:bell", "addr:new"));
  await expect.poll(cues).toContain("osc(addr:new)");
  await writeFile(join(stage.projectsDir, "piece/score.svg"), LABELLED.replace("osc_addr:my_drop_", "rect3"));
  const labelled = LABELLED.replace('"osc_addr:my_drop_"', '"rect3" inkscape:label="osc(addr:rain)"');
  // The renamed shape has to be on the page before its label is written. The next change then
  // concerns a label on a shape that is already known.
  await player.waitForSelector("#rect3", { state: "attached" });
  await writeFile(join(stage.projectsDir, "piece/score.svg"), labelled);
  await expect.poll(cues).toContain("osc(addr:rain)");
  await writeFile(join(stage.projectsDir, "piece/score.svg"), LABELLED.replace("addr:bell", "addr:new"));
  // The label is gone from the file again, and the cue that it gave has to go with it.
  await expect.poll(cues).not.toContain("osc(addr:rain)");
  await composer.keyboard.press("Escape");
  await write(composer, "rect1", "");
  // Emptying the cue removes the whole label attribute, not just its text. The file had "new"
  // there before, so the comparison can start from the original.
  expect(await savedScore()).toBe(LABELLED.replace(' inkscape:label="osc(addr:bell)"', ""));
});

test("a group that has its template from another is edited there", async () => {
  const template = "propagate(propagate(osc(addr:a)))";
  // The inner group and its circle have no cue of their own in the file and receive theirs from
  // the outer template.
  const flock = `<g id="flock" data-velmora="${template}"><g><circle cx="50" cy="50" r="20"/></g></g>`;
  await writeProject(stage.projectsDir, "piece", { "score.svg": drawing(2000, 200, flock) });
  const composer = await enter();
  await takeTool(composer, "i");
  await choose(composer, "flock");
  expect(await composer.inputValue(field)).toBe(template);
  // Cues that were only handed down are not offered for editing, which leaves the outer template
  // as the one choice.
  expect(await composer.locator(".cue-choices button").count()).toBe(1);
});

test("a press writes the point to which a shape that was moved in its drawing program then goes", async () => {
  // The circle has a transform of its own inside a group that is moved as well. A target taken
  // simply from the drawing's coordinates would miss the point that was pressed.
  const moved = `<g transform="translate(12 -7)"><circle id="boat" cx="40" cy="50" r="8" transform="matrix(0.9 0.2 -0.2 0.9 30 15)"/></g>`;
  await writeProject(stage.projectsDir, "piece", { "score.svg": drawing(2000, 200, moved) });
  const composer = await enter();
  await takeTool(composer, "i");
  await choose(composer, "boat");
  await composer.fill(field, "trans(dur:0.1)");
  await composer.click("text=Pick a point…");
  await composer.mouse.click(1000, 300);
  await expect
    .poll(() => composer.inputValue(field))
    .toMatch(/^trans\(dur:0\.1, to:\[\[[\d.]+, [\d.]+\]\]\)$/);
  // The cue is tried without being saved, so the shape moves on this page by what stands in the
  // field.
  await composer.click("#dsl-inspector >> text=Try");
  await expect
    .poll(async () => {
      // The middle of the shape has to come within 2 px of the press at (1000, 300). While the
      // shape has no box the answer is null, and the poll goes on.
      const box = await composer.locator("#boat").boundingBox();
      return box && Math.hypot(box.x + box.width / 2 - 1000, box.y + box.height / 2 - 300) < 2;
    })
    .toBe(true);
});
