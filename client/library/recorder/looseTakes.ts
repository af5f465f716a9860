import { holdPage } from "../../state/heldPage.ts";
import { button } from "../../ui/dialogCard.ts";
import { openNoticeBar } from "../../ui/noticeBar.ts";
import { saveFile } from "../../ui/saveFile.ts";

/** How long a take that somebody has thrown away can still be saved. */
const REGRET_MS = 30_000;

let count = 0;

/** A take that has found no place stays here until somebody has given it one. Answers whether to try again. */
export function keepTake(take: File, reason: string): Promise<boolean> {
  return new Promise((resolve) => {
    const release = holdPage();
    const decide = (isRetried: boolean) => {
      notice?.bar.remove();
      release();
      resolve(isRetried);
    };
    const notice = openNoticeBar(`loose-take-${++count}`, [
      button("Discard", () => decide(false)),
      button("Save file", () => saveFile(take.name, take)),
      button("Retry", () => decide(true), { class: "button button--primary" }),
    ]);
    notice?.message.append(`“${take.name}” is not on the server yet: ${reason}`);
  });
}

/** Offers to save a take that was thrown away: Escape is pressed quickly, also after a good one. */
export function offerUnusedTake(name: string, write: () => Blob): void {
  const close = () => notice?.bar.remove();
  const notice = openNoticeBar(`loose-take-${++count}`, [
    button("Save file", () => {
      saveFile(name, write());
      close();
    }),
    button("Discard", close),
  ]);
  notice?.message.append("The recording was not used.");
  setTimeout(close, REGRET_MS);
}
