import { readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { build } from "esbuild";
import { expect, test } from "vitest";
import { CUE_KINDS, type CueType } from "./cueKinds.ts";
import { EVERY, FOLDER_SOUND, TOGGLED } from "./families.ts";
import { nameIn, namesOf, type Parameters } from "./parameter.ts";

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
const files = Object.entries(metafile.inputs).map(([file, { imports }]) => ({
  file,
  /** Without its comments. */
  code: readFileSync(join(root, file), "utf8").replace(/^\s*(?:\/\*\*|\*|\/\/).*$/gm, ""),
  folders: imports.map(({ path }) => dirname(path)),
}));

const types = Object.keys(CUE_KINDS) as CueType[];

/** No playhead fires these. */
const UNDEFINED: Partial<Record<CueType, string>> = {
  cueButton: "client/cues/buttons/",
  cueUse: "client/score/macros/",
  oscCtrlNode: "client/cues/oscCtrl/",
};

/** The file that defines a kind, or all of its folder. */
function homeOf(type: CueType): string {
  const definition = new RegExp(`\\bdefine(?:Element)?Cue\\(\\s*"${type}"`);
  const file = files.find(({ code }) => definition.test(code))?.file ?? "";
  return UNDEFINED[type] ?? file.replace(/^(client\/cues\/\w+\/).*/, "$1");
}

/** The code of a kind: its own, its reader's, and the machine on which all that move stand, or all that sound. */
function codeOf(type: CueType): string {
  const { animates, sounds } = CUE_KINDS[type];
  const home = homeOf(type);
  return codeIn(
    (file, code) =>
      file.startsWith(home) ||
      (animates && file.startsWith("client/animation/")) ||
      (sounds && file.startsWith("client/sound/")) ||
      file === "client/parser/lexer.ts" ||
      (dirname(file) === "client/parser" && code.includes(`"${type}"`)),
  );
}

/** All that lies beside something that its own files import. */
function codeAround(type: CueType): string {
  const home = homeOf(type);
  const folders = new Set(files.flatMap((each) => (each.file.startsWith(home) ? each.folders : [])));
  return codeIn((file) => folders.has(dirname(file)) && dirname(file) !== "client/parser/kinds");
}

function codeIn(isMeant: (file: string, code: string) => boolean | undefined): string {
  return files.flatMap(({ file, code }) => (isMeant(file, code) ? code : [])).join("\n");
}

/** What is read of every cue, of all that move, or of all that sound. */
function sharedBy(type: CueType): Parameters {
  const { animates, sounds, media } = CUE_KINDS[type];
  const { extent, playback } = FOLDER_SOUND;
  const family = { ...(animates && TOGGLED), ...(media && { extent }), ...(sounds && FOLDER_SOUND) };
  return { ...EVERY, playback, ...family };
}

test("the page imports a definition of each kind", () => {
  const faults = types.flatMap((type) =>
    homeOf(type) ? [] : `Nothing that client/system/app.ts imports says defineCue("${type}", …)`,
  );
  expect(faults).toEqual([]);
});

test("what a record promises, the code of its cue knows", () => {
  const faults = types.flatMap((type) => {
    const [shared, code, around] = [sharedBy(type), codeOf(type), codeAround(type)];
    return Object.entries(CUE_KINDS[type].parameters).flatMap(([name, parameter]) => {
      if (parameter === shared[name]) return [];
      const parameters = { [name]: parameter };
      const unread = name in shared ? [] : namesIn(parameters).filter((each) => !reads(code, each));
      // What starts a cue has to be told apart at home. Other words may be left to what the cue asks for help.
      const usual = name === "trig" ? EVERY.trig.words : [];
      const unknown = wordsIn(parameters).filter(
        (word) => !usual?.includes(word) && !knows(name === "trig" ? code : code + around, word),
      );
      return [
        ...unread.map((each) => `${type}: nothing in ${homeOf(type)} reads “${each}”`),
        ...unknown.map((word) => `${type}: nothing in ${homeOf(type)} knows “${name}:${word}”`),
      ];
    });
  });
  expect(faults).toEqual([]);
});

test("a word opens one kind of cue, and a name stands for one parameter", () => {
  const opening = types.flatMap((type) => [...CUE_KINDS[type].words, ...(CUE_KINDS[type].innerWords ?? [])]);
  const shared = opening.filter((word, index) => opening.indexOf(word) < index);
  const faults = types.flatMap((type) =>
    mixedUpIn(CUE_KINDS[type].parameters).map((fault) => `${type}: ${fault}`),
  );
  expect([...shared.map((word) => `Several kinds begin with “${word}”`), ...faults]).toEqual([]);
});

function mixedUpIn(parameters: Parameters): string[] {
  return Object.entries(parameters).flatMap(([name, { otherNames = [], needs, fields = {} }]) => [
    ...otherNames
      .filter((other) => nameIn(parameters, other) !== name)
      .map((other) => `“${other}” is “${name}” and “${nameIn(parameters, other)}”`),
    ...(needs === undefined || needs in parameters
      ? []
      : [`“${name}” needs “${needs}”, which is no parameter`]),
    ...mixedUpIn(fields),
  ]);
}

function namesIn(parameters: Parameters): string[] {
  return [...namesOf(parameters), ...Object.values(parameters).flatMap(({ fields = {} }) => namesIn(fields))];
}

/** Those that composers learn. Other spellings often mean what is usual, and need no line. */
function wordsIn(parameters: Parameters): string[] {
  return Object.values(parameters).flatMap(({ words = [], calls = [], fields = {} }) => [
    ...words,
    ...calls,
    ...wordsIn(fields),
  ]);
}

/** In quotes, taken out of others as in `{ size = 4 }`, or as in `params.size`. */
function reads(code: string, name: string): boolean {
  return new RegExp(`"${name}"|[{,(]\\s*${name}\\s*[,}:=]|\\b(?:args|params|opt)\\.${name}\\b`).test(code);
}

function knows(code: string, word: string): boolean {
  return new RegExp(`(?<![\\w-])${word}(?![\\w-])`, "i").test(code);
}
