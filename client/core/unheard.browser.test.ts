/*
 * Follows words from sending to confirmation, with the test playing the room: `told` holds what
 * the page sends, and `answer` returns the time named in the latest question.
 */
import { expect, test } from "vitest";
import { writeMessage } from "../../common/messages.ts";
import { openLineForTests } from "./openLineForTests.ts";
import { handleSocketMessage } from "./room.ts";
import { keepUnheard } from "./unheard.ts";

const told = openLineForTests();

test("only the room's answer tells what it has heard, not what it says meanwhile", async () => {
  const unheard = keepUnheard<string>();
  const sync = () => handleSocketMessage(writeMessage("sync", {}));
  const answer = () => {
    const asked = told.filter((message) => message.type === "heard_request");
    handleSocketMessage(writeMessage("heard", { said: asked.at(-1)!.said }));
    return asked.length;
  };
  // Never sent, so no answer can confirm it.
  unheard.add("lost", false);
  unheard.add("first", true);
  // Only words sent strictly before the question count as heard, so the clock has to move on.
  await new Promise((resolve) => setTimeout(resolve, 5));
  sync();
  await new Promise((resolve) => setTimeout(resolve, 5));
  unheard.add("second", true);
  // A question is still open, so this sync asks no second one, and `second` is younger than the
  // first.
  sync();
  expect(unheard.all()).toEqual(["lost", "first", "second"]);
  expect(answer()).toBe(1);
  expect(unheard.all()).toEqual(["lost", "second"]);
  await new Promise((resolve) => setTimeout(resolve, 5));
  sync();
  expect(answer()).toBe(2);
  expect(unheard.all()).toEqual(["lost"]);
});
