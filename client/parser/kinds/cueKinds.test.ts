import { readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { build } from "esbuild";
import { expect, test } from "vitest";
import { CUE_KINDS, type CueType } from "./cueKinds.ts";
import type { Parameters } from "./parameter.ts";

const root = join(import.meta.dirname, "../../..");

/** What the score page imports. */
const { metafile } = await build({
  absWorkingDir: root,
  entryPoints: ["client/system/app.ts"],
  bundle: true,
  metafile: true,
  write: false,
  logLevel: "silent",
});
const files = Object.keys(metafile.inputs).map((file) => {
  const code = readFileSync(join(root, file), "utf8").replace(/^\s*(?:\/\*\*|\*|\/\/).*$/gm, "");
  return { file, code, words: new Set(code.toLowerCase().match(/\w+(?:-\w+)*/g)) };
});
/** What several kinds stand on. The records speak for themselves. */
const machines = files.filter(({ file }) =>
  /^client\/(?:animation|control|cues\/popup|engine|parser(?!\/kinds)|sound|transport)\//.test(file),
);

/** The files of one kind, with all that lies in its folder. */
function homeOf(type: CueType) {
  const own = files.filter(
    ({ file, code }) => /^client\/(?:cues|engine)\//.test(file) && code.includes(`"${type}"`),
  );
  const folders = own.map(({ file }) => dirname(file)).filter((folder) => folder.startsWith("client/cues/"));
  return files.filter((each) => own.includes(each) || folders.some((one) => each.file.startsWith(`${one}/`)));
}

const types = Object.keys(CUE_KINDS) as CueType[];

test("a file that the page imports knows what each kind of cue does", () => {
  const NOTHING: readonly CueType[] = ["oscCtrlNode", "cueUse"];
  expect(types.filter((type) => homeOf(type).length === 0)).toEqual(NOTHING);
});

test("each parameter, and each word that it takes, means something to its cue", () => {
  const unread = types.flatMap((type) => {
    const home = homeOf(type);
    if (home.length === 0) return [];
    const isRead = (word: string) =>
      [...home, ...machines].some(({ words }) => words.has(word.toLowerCase()));
    return wordsIn(CUE_KINDS[type].parameters).flatMap((word) => (isRead(word) ? [] : `${type}: ${word}`));
  });
  expect(unread).toEqual([]);
});

test("what the playhead is to take back knows how", () => {
  const unheard = types.filter(
    (type) =>
      CUE_KINDS[type].unwinds && !homeOf(type).some(({ code }) => /\b(?:unwind|overtake)\b/.test(code)),
  );
  expect(unheard).toEqual([]);
});

function wordsIn(parameters: Parameters): string[] {
  return Object.entries(parameters).flatMap(
    ([name, { otherNames = [], words = [], calls = [], fields = {} }]) => [
      ...[name, ...otherNames, ...words, ...calls].map((word) => word.replace(/^[-#]/, "")),
      ...wordsIn(fields),
    ],
  );
}
