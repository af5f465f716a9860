/*
 * Checks that giving up a dialog's focus leaves the page's body focused when the element that had
 * it before is hidden and the dialog still stands in the document.
 */
import { expect, test } from "vitest";
import { holdFocus } from "./dialogFocus.ts";

test("a key that is pressed while a dialog fades goes to the page, not to the button that has closed it", () => {
  document.body.innerHTML = `<button id="entry">Preferences</button><div id="dialog"><button id="close">×</button></div>`;
  const get = (id: string) => document.getElementById(id)!;
  get("entry").focus();
  const release = holdFocus(get("dialog"), () => {});
  // The menu that it was opened from has closed.
  get("entry").hidden = true;
  get("close").focus();
  release();
  expect(document.activeElement).toBe(document.body);
});
