import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { EditTask } from "./projects/score/drawingTasks.ts";
import type { EditAnswer } from "./projects/score/editProcess.ts";
import { WorkFailed, workBeside } from "./workBeside.ts";

test("a drawing made to fill the memory fails alone: what waits behind it is done", async () => {
  const folder = mkdtempSync(join(tmpdir(), "velmora-beside-"));
  const edit = workBeside<EditTask, EditAnswer>("editProcess.js", 48 * 2 ** 20);
  const [hostile, other] = [`${"<g>".repeat(500_000)}${"</g>".repeat(500_000)}`, '<g id="a"/>'].map(
    (content, at) => {
      const path = join(folder, `${at}.svg`);
      writeFileSync(path, `<svg>${content}</svg>`);
      return edit({
        name: "set-svg-attr",
        body: { elementId: "a", value: "stop()" },
        file: "score.svg",
        path,
      });
    },
  );
  await expect(hostile).rejects.toThrow(WorkFailed);
  expect(await other).toMatchObject({ edited: { done: expect.stringContaining("stop()") } });
  rmSync(folder, { recursive: true });
});
