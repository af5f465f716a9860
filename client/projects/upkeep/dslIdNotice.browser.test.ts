import { afterEach, expect, test, vi } from "vitest";
import { makeScope } from "../../core/scope.ts";
import { replaceDrawingScope } from "../../state/project.ts";
import { setPlaying } from "../../transport/playState.ts";
import { registerProjectLoader } from "../open/openProject.ts";
import { checkDslIdNormalization } from "./dslIdNotice.ts";

const SCORE = `<svg xmlns="http://www.w3.org/2000/svg">
  <rect id="rotate(3)"/><rect id="cue:Fade (out)"/>
  <rect id="audio(a.wav)" data-velmora="audio(a.wav)"/><rect id="rotated"/>
</svg>`;

const bar = () => document.getElementById("velmora-dsl-normalize-notice");
const press = (id: string) => document.getElementById(id)!.click();

/** A server that holds the score and answers the normaliser as told. */
function serve(answer: unknown): void {
  vi.spyOn(window, "fetch").mockImplementation(async (_path, init) =>
    init?.method === "POST" ? Response.json(answer) : new Response(SCORE),
  );
}

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  bar()?.remove();
  sessionStorage.clear();
});

test("counts the cues that the file keeps in ids, tidies them and reloads the project", async () => {
  serve({ ok: true, changed: 2, skipped: ["audio(a.wav)"] });
  const load = vi.fn(async () => true);
  registerProjectLoader({ load, isLoading: () => false });
  await checkDslIdNormalization("Trio");
  expect(bar()!.querySelector("strong")!.textContent).toBe("2 cues keep DSL in the SVG id attribute");
  press("velmora-dslnorm-now");
  await vi.waitFor(() =>
    expect(bar()!.querySelector(".notice-message")!.textContent).toBe(
      "✓ Normalized 2 cues — a version snapshot was saved first (1 skipped: already had data-velmora). Reloading…",
    ),
  );
  await vi.waitFor(() => expect(load).toHaveBeenCalledWith("Trio", { resetOnLoad: true }), 3000);
  expect(bar()).toBeNull();
});

test("is offered on the server's machine alone, and gives way to the music", async () => {
  const place = { port: Number(location.port), console: undefined as string | undefined };
  vi.spyOn(window, "fetch").mockImplementation(async (path) =>
    path === "/api/server-info" ? Response.json(place) : new Response(SCORE),
  );
  replaceDrawingScope(makeScope());
  await checkDslIdNormalization("Trio");
  expect(bar()).toBeNull();
  place.console = "http://127.0.0.1:28001/host";
  await checkDslIdNormalization("Trio");
  const seen = [true, false].map((isPlaying) => {
    setPlaying(isPlaying, "room");
    return bar()!.checkVisibility();
  });
  expect(seen).toEqual([false, true]);
  replaceDrawingScope(makeScope());
});

test("goes with its project, and does not call the screen back to it", async () => {
  serve({ ok: true, changed: 2 });
  const load = vi.fn(async () => true);
  registerProjectLoader({ load, isLoading: () => false });
  replaceDrawingScope(makeScope());
  const checking = checkDslIdNormalization("Trio");
  replaceDrawingScope(makeScope());
  await checking;
  expect(bar()).toBeNull();

  vi.useFakeTimers();
  await checkDslIdNormalization("Trio");
  press("velmora-dslnorm-now");
  await vi.waitFor(() => expect(bar()!.textContent).toContain("Reloading…"));
  replaceDrawingScope(makeScope());
  expect(bar()).toBeNull();
  vi.runAllTimers();
  expect(load).not.toHaveBeenCalled();
});

test("a refusal is shown and can be tried again", async () => {
  serve({ ok: false, error: "the disk is full" });
  vi.spyOn(console, "error").mockImplementation(() => {});
  await checkDslIdNormalization("Trio");
  press("velmora-dslnorm-now");
  await vi.waitFor(() =>
    expect(bar()!.textContent).toContain("error: the disk is full — restart the server"),
  );
  expect(document.getElementById("velmora-dslnorm-now")).toHaveProperty("disabled", false);
});

test("keeps quiet about demos and about projects for which it was declined", async () => {
  serve({});
  await checkDslIdNormalization("demo-text");
  expect(bar()).toBeNull();
  await checkDslIdNormalization("Trio");
  press("velmora-dslnorm-later");
  await checkDslIdNormalization("Trio");
  expect(bar()).toBeNull();
});
