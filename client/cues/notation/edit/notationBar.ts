import type { Scope } from "../../../core/scope.ts";
import { element } from "../../../ui/element.ts";
import { standBelowNotices } from "../../../ui/noticeBar.ts";
import { setNotationMode } from "./editMode.ts";

/** Says at the foot of the page what presses on notes do in a mode, and ends it: on a phone, its button is folded away. */
export function showNotationBar(mode: Scope, title: string, advice: string): void {
  const done = element("button", { type: "button", class: "button button--primary" }, "Done");
  done.addEventListener("click", () => setNotationMode(null));
  const status = element("p", { role: "status" }, element("strong", {}, title), ` ${advice}`);
  const attributes = { class: "dark-panel edit-bar", role: "toolbar", "aria-label": title };
  const tools = element(
    "div",
    { class: "edit-tools notation-tools" },
    element("div", attributes, status, done),
  );
  standBelowNotices(tools);
  mode.add(() => tools.remove());
}
