import { localProjectFS } from "../../files/localProjectFS.ts";

/** A folder opened in an earlier visit can be read again only after a click. */
export function initLocalFolderButton(): void {
  const button = document.getElementById("local-resume-btn");
  addEventListener("localfs:pendingpermission", () => button?.style.removeProperty("display"));
  button?.addEventListener("click", async () => {
    if (await localProjectFS.resumeAfterGesture()) location.reload();
  });
}
