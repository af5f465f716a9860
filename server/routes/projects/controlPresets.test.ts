/*
 * Checks the preset routes of a running test server that holds two projects, one without presets
 * and one whose file is already larger than a request may be. Presets can be written whole or as
 * changes, and the tests follow how both combine on disk. One server lasts for all tests here, and
 * the steps on Tide build on each other, so their order matters.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { serverForTests } from "../../serverForTests.ts";

/** More than the server would take in one go. */
const old = { presets: { calm: "~".repeat(2 ** 22) } };

let server: Awaited<ReturnType<typeof serverForTests>>;
beforeAll(async () => {
  server = await serverForTests({
    "projects/Tide/score.svg": "<svg/>",
    "projects/Old/score.svg": "<svg/>",
    "projects/Old/controlxy-presets.json": JSON.stringify(old),
  });
});
afterAll(() => server.end());

const PATH = "/api/controlxy-presets";
const read = async () => (await server.get(`${PATH}?projectId=Tide`)).body;
/**
 * The three maps are there by default because the server refuses a change without them. The given
 * changes come last, so a test can replace any of them, even the project.
 */
const change = (changes: object) =>
  server.post(`${PATH}/changes`, {
    projectId: "Tide",
    presets: {},
    sequences: {},
    launchers: {},
    ...changes,
  });

test("performers who change presets at once keep what each of them has changed", async () => {
  expect((await server.get(`${PATH}?projectId=Tide`)).status).toBe(404);
  expect((await server.get(`${PATH}?projectId=Tide&orEmpty`)).body).toEqual({});
  // Sent at once on purpose: if each read the file before the others had written, the last writer
  // would drop what they added.
  await Promise.all([
    change({ presets: { calm: { a: 1 } } }),
    change({ presets: { storm: { a: 2 } }, launchers: { group: { banks: [] } } }),
    change({ sequences: { swell: ["calm", "storm"] } }),
  ]);
  expect(await read()).toMatchObject({
    presets: { calm: { a: 1 }, storm: { a: 2 } },
    sequences: { swell: ["calm", "storm"] },
    launchers: { group: { banks: [] } },
  });

  // The last one can go, and its name stays known as gone until somebody uses it again.
  await change({ presets: { calm: null, storm: null } });
  expect(await read()).toMatchObject({ presets: {}, removed: { presets: ["calm", "storm"] } });
  await change({ presets: { storm: { a: 3 } } });
  expect(await read()).toMatchObject({ presets: { storm: { a: 3 } }, removed: { presets: ["calm"] } });

  // Whoever writes those of faders whole knows nothing of pads.
  await change({ padPresets: { high: { b: 1 } } });
  // This request does not mention padPresets, and they must outlast it, while the presets of
  // faders are replaced by none.
  await server.post(PATH, { projectId: "Tide", presets: {}, sequences: {}, launchers: {} });
  expect(await read()).toMatchObject({ presets: {}, padPresets: { high: { b: 1 } } });

  expect((await change({ presets: [] })).status).toBe(400);
  expect((await change({ projectId: "Nowhere" })).status).toBe(404);
});

test("presets of an older project are there however many they are, and no change loses them", async () => {
  const readOld = async () => (await server.get(`${PATH}?projectId=Old`)).body;
  expect(await readOld()).toEqual(old);
  // The request itself is tiny. It is the result, the old presets of 4,194,304 characters plus one
  // more, that is refused, and the file must stay as it was.
  const answer = await change({ projectId: "Old", presets: { storm: {} } });
  expect(answer).toMatchObject({ status: 413, body: { error: expect.stringContaining("too large") } });
  expect(await readOld()).toEqual(old);
});
