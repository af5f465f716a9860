import { expect, test } from "vitest";
import { readMessage } from "./messages.ts";

test.each([
  ['{"type":"play","playheadX":1', "unreadable", /not JSON/],
  ['["play"]', "unreadable", /not an object/],
  ["null", "unreadable", /not an object/],
  ['{"type":7}', "unreadable", /not an object/],
  ['{"type":"plya"}', "unknown type", /"plya"/],
  ['{"type":"__proto__"}', "unknown type", /__proto__/],
  ['{"type":"jump","playheadX":null}', "wrong fields", /^jump: playheadX: /],
  ['{"type":"jump","playheadX":1e999}', "wrong fields", /finite/],
  ['{"type":"arm_sync","uid":"__proto__","state":"running"}', "wrong fields", /uid: Expected a plain name/],
  ['{"type":"score_meta","project":"../x","scoreWidth":1,"duration":1}', "wrong fields", /project name/],
  ['{"type":"annotation_add","project":"p","item":{"text":"no id"}}', "wrong fields", /item with an id/],
])("%s is refused as %s", (frame, problem, reason) => {
  expect(readMessage(frame)).toEqual({ message: null, problem, reason: expect.stringMatching(reason) });
});

test("a message keeps its unlisted fields and the order inside its values", () => {
  const frame = '{"type":"view_nav","kind":"page","pattern":{"b":1,"a":[2]},"later":true}';
  expect(JSON.stringify(readMessage(frame).message)).toBe(frame);
});

test("a pause counts whatever it says of its position", () => {
  const read = (position: string) =>
    readMessage(`{"type":"pause","playheadX":${position},"elapsedTime":"2500"}`).message;
  expect(read("-5")).toMatchObject({ playheadX: -5, elapsedTime: 2500 });
  expect(read('"here"')).toMatchObject({ playheadX: undefined, elapsedTime: 2500 });
});

test.each([
  ["annotation_add", '"item":{"id":"a","in":$}'],
  ["notation_cues_store", '"cues":$'],
  ["view_nav", '"kind":"page","params":$'],
])("%s may not bring what is nested so deeply that it could not be written again", (type, fields) => {
  const deep = "[".repeat(20_000) + "]".repeat(20_000);
  const { message } = readMessage(`{"type":"${type}","project":"p",${fields.replace("$", deep)}}`);
  expect(message).toBeNull();
});
