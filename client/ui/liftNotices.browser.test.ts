/*
 * Checks where a notice bar comes to rest, by measuring it in a laid-out page before and after a
 * button of class `STAYS_CLEAR` lies in its way.
 */
import { expect, test } from "vitest";
import { runFrame } from "../core/frame.ts";
import { element } from "./element.ts";
import { STAYS_CLEAR } from "./liftNotices.ts";
import { openNoticeBar } from "./noticeBar.ts";

test("a notice stands above a button at the foot of the score, and comes down for the next", async () => {
  const look = element("link", { rel: "stylesheet", href: "/client/pages/score/styles/notices.css" });
  const loaded = new Promise((resolve) => look.addEventListener("load", resolve));
  document.head.append(look);
  await loaded;
  const openOne = async (id: string) => {
    const { bar, message } = openNoticeBar(id, [])!;
    message.textContent = "A sound is missing.";
    await runFrame(performance.now());
    return bar;
  };
  const first = await openOne("first");
  const { left, bottom } = first.getBoundingClientRect();
  // The button begins 20 px above the bar's bottom edge and reaches 20 px below it, so the two
  // overlap until the bar is lifted.
  const style = `position: fixed; left: ${left + 9}px; top: ${bottom - 20}px; width: 40px; height: 40px`;
  const button = element("button", { class: STAYS_CLEAR, style });
  document.body.append(button);
  await runFrame(performance.now());
  expect(first.getBoundingClientRect().bottom).toBeLessThan(button.getBoundingClientRect().top);

  first.remove();
  button.remove();
  await runFrame(performance.now());
  // The second bar must end where the first one did before it was lifted, so no lift is left over.
  expect((await openOne("second")).getBoundingClientRect().bottom).toBeCloseTo(bottom);
});
