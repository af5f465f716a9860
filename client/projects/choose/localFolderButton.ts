import { localFolderEvents, localProjectFS } from "../../files/localProjectFS.ts";
import { showNotice } from "../../ui/noticeBar.ts";

/** Offers a folder of an earlier visit, which browsers open again only after a click. */
export function initLocalFolderButton(): void {
  const button = document.getElementById("local-resume-btn");
  localFolderEvents.unsupported.on(() =>
    showNotice("Your browser does not support the File System Access API. Please use Chrome or Edge."),
  );
  localFolderEvents.pendingPermission.on(() => button?.style.removeProperty("display"));
  button?.addEventListener("click", async () => {
    if (await localProjectFS.resumeAfterGesture()) location.reload();
  });
}
