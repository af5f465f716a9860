/*
 * Builds a panel that walks through the folders of the server's machine one level at a time. show
 * asks for a listing and replaces all rows, and the buttons in those rows call show again with
 * their own target. The panel keeps no current path of its own: each button carries the path it
 * was made with. Choosing a folder hides the panel and hands the path to the caller.
 */
import { askServer, Refusal, reasonOf } from "../../core/askServer.ts";
import { button } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";
import { openNameDialog } from "../../ui/nameDialog.ts";

interface FolderListing {
  readonly path: string;
  /**
   * Without it there is no row that leads up.
   */
  readonly parent?: string;
  /** The computer's other disks, where no folder holds them all. */
  readonly drives?: readonly string[];
  /**
   * Bare names; the full path is put together when the row is made.
   */
  readonly dirs: readonly string[];
}

/** A list of the server machine's folders to walk through; hidden until `show`. */
export function makeFolderBrowser(
  id: string,
  choose: (path: string) => void,
): { tree: HTMLElement; toggle(path: string): void } {
  const tree = element("div", { id, class: "folder-browser hidden" });

  async function show(path: string): Promise<void> {
    try {
      const listing = await askServer<FolderListing>(`/api/browse-dirs?path=${encodeURIComponent(path)}`);
      tree.replaceChildren(...folderRows(listing));
    } catch (error) {
      // Only a refusal is shown in the panel. After another failure it stays as it was, and hidden
      // if it was hidden.
      if (!(error instanceof Refusal)) return;
      tree.replaceChildren(element("div", { class: "dialog-message", "data-tone": "bad" }, reasonOf(error)));
    }
    // Comes after the rows are replaced, so the panel opens with the new listing or the refusal,
    // not with old rows.
    tree.classList.remove("hidden");
  }

  function folderRows({ path, parent, drives = [], dirs }: FolderListing): HTMLElement[] {
    const header = element(
      "div",
      { class: "folder-browser-header" },
      element("span", { class: "folder-browser-path", title: path }, path),
      button("+ folder", () => makeFolder(path), {
        class: "button button--small",
        title: "New folder here",
      }),
      button("Use this folder", () => use(path), { class: "button button--small" }),
    );
    const row = (label: string, target: string) =>
      button(label, () => void show(target), { class: "folder-browser-row" });
    return [
      header,
      ...(parent ? [row("⬑ ..", parent)] : []),
      ...drives.map((drive) => row(drive, drive)),
      ...dirs.map((name) => row(`📁 ${name}`, `${path}/${name}`)),
      ...(dirs.length ? [] : [element("div", { class: "folder-browser-empty" }, "(no subfolders)")]),
    ];
  }

  function use(path: string): void {
    tree.classList.add("hidden");
    choose(path);
  }

  function makeFolder(path: string): void {
    openNameDialog("new-folder", {
      heading: "New folder",
      label: "New folder name",
      // Nothing is caught here, so a failed request rejects the promise that the dialog got from
      // create. After success the panel moves into the new folder.
      async create(name) {
        if (!name) return;
        const made = await askServer<{ path: string }>("/api/browse-mkdir", { path, name });
        await show(made.path);
      },
    });
  }

  return {
    tree,
    toggle(path) {
      // Each opening asks the server anew, starting from the path that is handed in.
      if (tree.classList.contains("hidden")) void show(path);
      else tree.classList.add("hidden");
    },
  };
}
