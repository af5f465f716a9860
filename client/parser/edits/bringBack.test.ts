import { expect, test } from "vitest";
import { readDrawing } from "../../../common/drawing/drawing.ts";
import { bringBack } from "./bringBack.ts";
import { type AnyEdit, makeEdit } from "./makeEdit.ts";
import { noteEdit, type SavedEdit, withNote } from "./savedEdits.ts";

/** The drawing as a drawing program has it open all the while. */
const OLDER = `<svg>
<rect id="a" x="1"/>
<rect id="b" x="2"/>
<rect x="3"/>
<circle id="osc(addr:c)" r="4"/>
</svg>`;

const cue = (elementId: string, value: string): AnyEdit => ({ edit: "set-svg-attr", elementId, value });
const fader: AnyEdit = {
  edit: "insert-svg-elements",
  snippet: '<g id="f-fader"><path id="f-line"/><circle id="f" data-velmora="o2p(path:f-line)"/></g>',
};
const group: AnyEdit = {
  edit: "group-elements",
  elementIds: ["a", "b"],
  groupId: "ab",
  groupDsl: "propagate(osc(addr:x))",
};
const takeAway = (groupId: string): AnyEdit => ({
  edit: "upsert-extent-line",
  hostId: groupId,
  groupId,
  markup: "",
});

function make(text: string, changes: readonly AnyEdit[]) {
  let edits: readonly SavedEdit[] = [];
  let written = text;
  for (const change of changes) {
    const drawing = readDrawing(written);
    edits = withNote(edits, noteEdit(drawing, "score.svg", change));
    written = makeEdit(drawing, "score.svg", change);
  }
  return { edits, written };
}

const nameless = { place: 3, tag: '<rect x="3"', id: "vlm-third0" };

test.each<[string, readonly AnyEdit[]]>([
  ["a cue, and what became of it", [cue("a", "osc(addr:x)"), cue("b", "page(b)"), cue("a", "osc(addr:y)")]],
  ["a fader, with another cue on its knob", [fader, cue("f", "o2p(path:f-line, uid:f)")]],
  ["a group, with another cue", [cue("a", "page(b)"), group, cue("ab", "propagate(osc(addr:y))")]],
  ["a group of one", [{ edit: "wrap-svg-element", elementId: "a", wrapperId: "w", wrapperDsl: "fade(out)" }]],
  ["a first id", [{ edit: "name-svg-elements", elements: [nameless] }, cue("vlm-third0", "page(b)")]],
  [
    "a cue that is a name",
    ["osc(addr:d)", "osc(addr:e)"].map((newId, at) => ({
      edit: "patch-svg-id",
      oldId: ["osc(addr:c)", "osc(addr:d)"][at]!,
      newId,
    })),
  ],
])("an older copy gets again %s", (_, changes) => {
  const { edits, written } = make(OLDER, changes);
  expect(bringBack(readDrawing(written), "score.svg", edits).edits.filter(({ lost }) => lost)).toEqual([]);
  const { svg, edits: judged } = bringBack(readDrawing(OLDER), "score.svg", edits);
  expect(svg).toBe(written);
  expect(judged.map(({ lost }) => lost)).toEqual(edits.map(() => "again"));
});

test.each<[string, readonly AnyEdit[], string, readonly (string | undefined)[]]>([
  ["under another id", [cue("a", "page(b)")], OLDER.replace('id="a"', 'id="sun"'), ["again"]],
  ["and has gone itself", [cue("a", "page(b)")], OLDER.replace('<rect id="a" x="1"/>', ""), ["gone"]],
  [
    "and has a cue of its own now",
    [cue("a", "page(b)")],
    OLDER.replace('"a"', '"a" data-velmora="x"'),
    [undefined],
  ],
  ["whose group has lost a member", [group], OLDER.replace('<rect id="b" x="2"/>', ""), ["gone"]],
  ["once its place is taken", [fader], OLDER.replace('"b"', '"f-line"'), ["gone"]],
  ["after it was taken away here", [fader, cue("f", "o2p()"), takeAway("f-fader")], OLDER, []],
])("what an older copy lacks is told of a shape %s", (_, changes, saved, expected) => {
  const { edits } = make(OLDER, changes);
  expect(bringBack(readDrawing(saved), "score.svg", edits).edits.map(({ lost }) => lost)).toEqual(expected);
});

test("a cue finds the line again that it was given here, whatever a drawing program calls that by now", () => {
  const line = { place: 3, tag: '<rect x="3"', id: "vlm-third0" };
  const { edits, written } = make(OLDER, [
    { edit: "name-svg-elements", elements: [line] },
    cue("a", "o2p(path:vlm-third0)"),
  ]);
  const bringInto = (saved: string) => bringBack(readDrawing(saved), "score.svg", edits).svg;
  expect(bringInto(OLDER)).toBe(written);
  const named = '<rect x="3" id="rect7"/>';
  expect(bringInto(OLDER.replace('<rect x="3"/>', named))).toBe(
    written.replace('<rect x="3" id="vlm-third0"/>', named).replace("vlm-third0", "rect7"),
  );
});

test("what a drawing program has known and taken out is no loss", () => {
  const { edits, written } = make(OLDER, [fader, cue("a", "page(b)"), cue("b", "page(b)")]);
  const saved = written
    .replace(/<g id="f-fader.*<\/g>/, "")
    .replace('"b" x="2" data-velmora="page(b)"', '"b" x="2"');
  const { edits: judged } = bringBack(readDrawing(saved), "score.svg", edits);
  expect(judged.map(({ lost }) => lost)).toEqual([undefined, undefined, "again"]);
});
