import { afterEach, expect, test, vi } from "vitest";
import { keepUnsavedChanges } from "./unsavedChanges.ts";

const item = { id: "note", scope: "shared", updatedAt: 5 } as const;
const change = { id: "note", item, at: 5, isNew: true, wasShared: false };

afterEach(() => vi.unstubAllGlobals());

test("the next page of this browser still knows what the last one could not say", () => {
  const before = keepUnsavedChanges("audio_object");
  before.add("hall", change);
  dispatchEvent(new Event("pagehide"));
  expect(keepUnsavedChanges("audio_object").changes("hall").get("note")).toMatchObject({ item, at: 5 });
});

test("tells the performer what the server refuses, and saves the rest", async () => {
  const saved: string[] = [];
  vi.stubGlobal("fetch", async (_: string, { body }: { body: string }) => {
    const { items } = JSON.parse(body) as { items: { id: string }[] };
    if (items.some(({ id }) => id === "note")) {
      return Response.json({ error: "It is too large." }, { status: 400 });
    }
    saved.push(...items.map(({ id }) => id));
    return Response.json({ ok: true });
  });
  const unsaved = keepUnsavedChanges("annotation");
  unsaved.add("hall", change);
  unsaved.add("hall", { ...change, id: "other", item: { ...item, id: "other" } });
  unsaved.deliver();
  await vi.waitFor(() => expect(unsaved.changes("hall").size).toBe(0));
  // What other tests have left in this browser is saved as well.
  expect(saved).toContain("other");
  expect(document.getElementById("notices")!.textContent).toContain("It is too large.");
});

test("offers a project that has gone nothing until something happens, and tells the performer once", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval"] });
  const offered = vi.fn(async (_: string) =>
    Response.json({ error: 'There is no project "gone".' }, { status: 404 }),
  );
  vi.stubGlobal("fetch", offered);
  const unsaved = keepUnsavedChanges("audio_object");
  unsaved.beginAnew("gone");
  unsaved.add("gone", change);
  const warned = vi.spyOn(console, "warn").mockImplementation(() => {});
  for (const times of [1, 2]) {
    unsaved.deliver();
    await vi.waitFor(() => expect(warned).toHaveBeenCalledTimes(times));
    const isTold = document.getElementById("notices")!.textContent.includes('"gone" is no longer');
    expect(isTold).toBe(times === 1);
    await vi.advanceTimersByTimeAsync(20_000);
    expect(offered).toHaveBeenCalledTimes(times);
  }
  warned.mockRestore();
  vi.useRealTimers();
  expect(unsaved.changes("gone").size).toBe(1);
});
