/*
 * Opens a dialog window that lists the project's audio folders and files, one folder at a time,
 * with the trash as a view of its own. The window is built once; `showFolder` and `showTrash` turn
 * a listing into a view, and `show` swaps that view into the standing elements. Listings fetched
 * after the opening go through `load`, which drops an answer that a later request has overtaken.
 * Moving, trashing and restoring go through `act`, which reads the view anew whether or not they
 * worked.
 */
import { reasonOf } from "../../core/askServer.ts";
import { makeScope } from "../../core/scope.ts";
import { project } from "../../state/project.ts";
import { askFirst } from "../../ui/askFirst.ts";
import { button, messageLine } from "../../ui/dialogCard.ts";
import { openDialogWindow } from "../../ui/dialogWindow.ts";
import { element } from "../../ui/element.ts";
import { openNameDialog } from "../../ui/nameDialog.ts";
import { type AudioFolder, pathIn, readAudioFolder } from "../audioFolder.ts";
import { soundsInUse } from "../soundsInUse.ts";
import {
  makeAudioFolder,
  moveAudioFile,
  readTrash,
  restoreAudioFile,
  trashAudioFile,
} from "./fileActions.ts";
import { fileRow, folderRow, playByArrows, trashedRow } from "./fileRows.ts";
import { askToTrashFolder, folderNameOf, isFileInUse, isPlayed } from "./fileTexts.ts";
import { handleAudioUpload } from "./handleAudioUpload.ts";
import { stopPreview } from "./listen.ts";
import { showDirectoryPicker } from "./showDirectoryPicker.ts";

/** What the dialog shows at a time. */
interface View {
  readonly title: string;
  readonly tools: readonly HTMLElement[];
  readonly rows: readonly HTMLElement[];
  /** Stands in place of the rows when there are none. */
  readonly emptiness: readonly string[];
  /**
   * Left out, the foot is emptied, so a button of the view before can't linger.
   */
  readonly foot?: HTMLElement | undefined;
}

/** Shows the project's sounds, a folder at a time: with `choose` to find one, else to keep them. Fails when unreadable. */
export async function openLibrary(choose: ((path: string) => void) | null): Promise<void> {
  const name = project.currentProject ?? "";
  // Read before the window is built, so that a failure rejects the call and leaves no empty dialog
  // behind.
  const top = await readAudioFolder(name, "");

  const scope = makeScope();
  const tools = element("div", { class: "audio-tools" });
  // A div takes the focus only with a tabindex, and `show` focuses this one.
  const list = element("div", { class: "audio-list", tabindex: "0" });
  const foot = element("div", { class: "vlm-dialog-actions" });
  const { line, say } = messageLine("audio-library-message");
  const { title } = openDialogWindow(
    { id: "audio-library", heading: "", class: choose ? "audio-library" : "audio-library manager" },
    scope,
    tools,
    line,
    list,
    foot,
  );
  // Otherwise a sound on trial would play on after the window is gone.
  scope.add(stopPreview);
  playByArrows(list);
  // This runs before `requests`, `openFolder` and `openTrash` below have their values.
  // `showFolder` may therefore touch them only in its handlers, not while it draws.
  showFolder("", top);

  function show(view: View): void {
    // Comes first because the button of the sound that plays may be among the rows that are about
    // to be replaced.
    stopPreview();
    title.textContent = view.title;
    tools.replaceChildren(...view.tools);
    const emptiness = element(
      "div",
      { class: "audio-nothing" },
      ...view.emptiness.map((text) => element("p", {}, text)),
    );
    list.replaceChildren(...(view.rows.length > 0 ? view.rows : [emptiness]));
    foot.replaceChildren(...(view.foot ? [view.foot] : []));
    list.scrollTop = 0;
    // The pressed button may just have left the page and taken the focus with it; the list gets
    // it, so that the keys go on working.
    list.focus();
  }

  /** Counts what was asked for: only the last answer is shown. */
  let requests = 0;
  async function load<Listing>(read: Promise<Listing>, showIt: (listing: Listing) => void): Promise<void> {
    // Opening one folder as request 1 and another as request 2 leaves `requests` at 2. When the
    // first answer comes late, 1 is not 2, and neither its listing nor its error is shown.
    const request = ++requests;
    const isAwaited = () => request === requests && !scope.signal.aborted;
    // Both outcomes are handled here, so a failed read ends as a message and the view before
    // stays.
    await read.then(
      (listing) => isAwaited() && showIt(listing),
      (error) => isAwaited() && say(`Failed to load audio files: ${reasonOf(error)}`, "bad"),
    );
  }

  // Clears what was said about the view before; `load` may then put its own error there.
  const openFolder = (path: string) => {
    say("");
    return load(readAudioFolder(name, path), (listing) => showFolder(path, listing));
  };
  const openTrash = () => load(readTrash(), showTrash);

  /** What has become of the view is shown in any case; why something failed stands above it. */
  async function act(action: Promise<void>, failure: string, reopen: () => Promise<void>): Promise<void> {
    // A failure becomes text instead of a rejection, so that the view is read again in both cases.
    const problem = await action.then(
      () => "",
      (error) => `${failure}: ${reasonOf(error)}`,
    );
    // Must come before the message: `openFolder` blanks the line, and a problem said earlier would
    // be lost.
    await reopen();
    if (problem) say(problem, "bad");
  }

  // Fields that the answer lacks count as empty, so `{}` draws as a folder with nothing in it.
  function showFolder(path: string, { directories = [], files = [], fileMeta = {} }: AudioFolder): void {
    // While a sound is being chosen, no row is marked as in use.
    const inUse = choose ? [] : soundsInUse();
    const reopen = () => openFolder(path);
    // Asks `soundsInUse` again at the press, since the list above is as old as the view and is
    // empty while choosing.
    const trash = (what: string, question: string) =>
      askFirst(isPlayed(what, soundsInUse()) ? `${question} The score plays it.` : question, {
        Cancel() {},
        "Move to trash": () => void act(trashAudioFile(what), "Failed to move to trash", reopen),
      });
    const trashFolder = async (folder: string) => {
      // The counts inside are for the question alone. When they can't be read, it is asked with 0
      // files and 0 folders.
      const inside = await readAudioFolder(name, pathIn(path, folder)).catch((): AudioFolder => ({}));
      const { files: found = [], directories: folders = [] } = inside;
      trash(pathIn(path, folder), askToTrashFolder(folder, found.length, folders.length));
    };
    const move = async (file: string) => {
      const target = await showDirectoryPicker("Move to:");
      // Compared with null and not by truthiness, because "" is a real answer: the top folder.
      if (target !== null) await act(moveAudioFile(pathIn(path, file), target), "Failed to move", reopen);
    };
    // Takes a file's path from its row or a folder's path from the foot, hands it over and ends
    // the dialog's scope.
    const select = (chosen: string) => {
      choose?.(chosen);
      scope.dispose();
    };
    const upload = async (chosen: readonly File[]) => {
      // Remembers which view the upload began in. If another folder is opened meanwhile,
      // `requests` moves on, say from 3 to 4, and the listing is not fetched, so nobody is pulled
      // back here.
      const view = requests;
      // One after another, so that the messages of two files don't mix.
      for (const file of chosen) await handleAudioUpload(file, () => {}, say, path);
      // What has become of the last one stays on the screen.
      if (view === requests) await load(readAudioFolder(name, path), (listing) => showFolder(path, listing));
    };
    const makeFolder = async (typed: string) => {
      const folder = folderNameOf(typed);
      // Thrown and not said, so that it reaches the name dialog that called `create`; so does a
      // failure of the request below.
      if (!folder) throw new Error("The name needs letters or digits.");
      await makeAudioFolder(pathIn(path, folder));
      await reopen();
    };

    // From "drums/soft" the way back drops the last part and leads to "drums", from there to "".
    // At the top there is no such button.
    show({
      title: path ? `/${path}` : choose ? "/audio" : "Audio Files",
      tools: [
        ...(path ? [tool("< back", () => void openFolder(path.split("/").slice(0, -1).join("/")))] : []),
        tool("+ folder", () =>
          openNameDialog("audio-folder", {
            heading: "New folder",
            label: "New folder name",
            create: makeFolder,
          }),
        ),
        tool("+ files", () => {
          // A new field for each press, since one that is kept fires no change when the same files
          // are chosen again.
          const field = element("input", { type: "file", accept: "audio/*", multiple: true });
          field.addEventListener("change", () => void upload([...(field.files ?? [])]));
          field.click();
        }),
        tool("view trash", () => void openTrash()),
      ],
      rows: [
        ...directories.map((folder) =>
          folderRow(folder, () => void openFolder(pathIn(path, folder)), {
            "×": () => void trashFolder(folder),
          }),
        ),
        ...files.map((file) =>
          fileRow({
            name: file,
            path: pathIn(path, file),
            facts: fileMeta[file] ?? {},
            isInUse: isFileInUse(pathIn(path, file), inUse),
            actions: {
              ...(choose && { Select: () => select(pathIn(path, file)) }),
              Move: () => void move(file),
              "×": () => trash(pathIn(path, file), `Move "${file}" to trash?`),
            },
            cannotPlay: () =>
              say(`This browser cannot play "${file}". WAV, MP3 and M4A play on all devices.`, "bad"),
          }),
        ),
      ],
      emptiness: [
        "No audio files found.",
        "Upload .wav, .flac, .mp3, .ogg, or .aif files to get started.",
        ...(choose ? [] : ["Or copy them into the project's folder “audio”."]),
      ],
      foot:
        choose && path
          ? button("select this folder", () => select(path), { class: "button button--primary" })
          : undefined,
    });
  }

  function showTrash(trashed: readonly string[]): void {
    const inUse = choose ? [] : soundsInUse();
    const restore = async (entry: string) => {
      const target = await showDirectoryPicker("Restore to:");
      // Comes back to the trash and not to the target folder, so that several entries can be
      // restored in a row.
      if (target !== null) await act(restoreAudioFile(entry, target), "Failed to restore", openTrash);
    };
    show({
      title: "trash",
      tools: [tool("< back", () => void openFolder(""))],
      rows: trashed.map((entry) =>
        trashedRow(entry, isFileInUse(entry, inUse), { Restore: () => void restore(entry) }),
      ),
      emptiness: ["Trash is empty."],
    });
  }
}

function tool(name: string, run: () => void): HTMLElement {
  return button(name, run, { class: "button button--small" });
}
