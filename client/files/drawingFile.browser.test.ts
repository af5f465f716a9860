/*
 * Plays the successive saves of a drawing to the reader through a stubbed fetch.
 */
import { afterEach, expect, test, vi } from "vitest";
import { readDrawingFile } from "./drawingFile.ts";

afterEach(() => vi.unstubAllGlobals());

test.each([
  ["once it is saved whole", ["", "<svg><g>", "<svg><g/></svg>"], "<svg><g/></svg>"],
  ["as it is, when its fault stays", ["<svg>"], "<svg>"],
])("a drawing is read %s", async (_, saves, read) => {
  // The last save stays in the list, so every further reading gets it again.
  vi.stubGlobal("fetch", async () => new Response(saves.length > 1 ? saves.shift() : saves[0]));
  expect(await readDrawingFile("score.svg")).toBe(read);
});
