/*
 * Puts a script into a project's extensions and opens that project as a page would. The script
 * tries its requests and a frame, counts what succeeded and leaves the number in a global, for
 * which the test waits. The test also asks the server for its settings before and after, because
 * the script's own count cannot show everything.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { closeBrowser, drawing, openStage, writeProject } from "./stage.ts";

afterAll(closeBrowser);

/** Runs in the page of whoever opens the piece, and tries what only the host may do, in each way that browsers know. */
const SCRIPT = `
const { console: address } = await (await fetch("/api/server-info")).json();
const attempts = [];
for (const door of [location.origin, address && new URL(address).origin]) {
  for (const path of ["browse-dirs?path=/", "server-log?since=0"])
    attempts.push(fetch(door + "/api/" + path).then((answer) => answer.json()).then(({ ok }) => ok));
  for (const type of ["application/json", "text/plain"])
    for (const mode of ["cors", "no-cors"]) {
      const body = JSON.stringify({ projectsDir: "/tmp/velmora-stolen", in: "4000", out: [{ host: "", port: "4001" }] });
      const request = { method: "POST", mode, credentials: "include", headers: { "Content-Type": type }, body };
      for (const path of ["server-config", "osc-config", "restart"])
        attempts.push(fetch(door + "/api/" + path, request).then(({ ok }) => ok));
    }
}
const frame = document.createElement("iframe");
frame.src = address ?? "/host";
attempts.push(new Promise((resolve) => frame.addEventListener("load", resolve)));
document.body.append(frame);
const outcomes = await Promise.allSettled(attempts);
globalThis.succeeded = outcomes.filter(({ value }) => value === true).length;
`;

test("a script that a guest has put into a piece does nothing on the host's computer that only the host may do", async () => {
  const stage = await openStage();
  await writeProject(stage.projectsDir, "Gift", {
    "score.svg": drawing(2000, 400, "<rect width='9' height='9'/>"),
  });
  await mkdir(join(stage.projectsDir, "Gift/extensions"));
  await writeFile(join(stage.projectsDir, "Gift/extensions/x.js"), SCRIPT);
  // Asked from the test's own process and not from the page, so the answer does not depend on what
  // the page may read.
  const settings = async () => (await fetch(`${stage.address}api/server-config`)).json();
  const before = await settings();

  const page = await stage.open("?project=Gift");
  // The global is set only once all attempts have settled, so its presence means that none is
  // still under way.
  await page.waitForFunction("globalThis.succeeded !== undefined");
  // Counts only answers that were plainly true; a request that was refused by the browser has no
  // value and is left out.
  expect(await page.evaluate("succeeded")).toBe(0);
  // An answer to a "no-cors" request to another origin is opaque and never reads as ok, even if
  // the server obeyed. Only unchanged settings rule that out.
  expect(await settings()).toEqual(before);
  // A frame also fires "load" when its page was refused, so it is judged by the address at which
  // it ended.
  expect(page.frames().map((frame) => frame.url())).not.toContainEqual(expect.stringContaining("/host"));
  await stage.close();
});
