import { onMessage } from "../../core/room.ts";
import { project } from "../../state/project.ts";
import { onProject } from "../../state/projectLife.ts";
import { showNotice } from "../../ui/noticeBar.ts";

/** The server says it at each of its tries, for those who have come since. */
let lastSaid = "";

onMessage("disk_notice", ({ project: where, text }) => {
  if (where !== project.currentProject || text === lastSaid) return;
  lastSaid = text;
  showNotice(text);
});
onProject("opening", () => {
  lastSaid = "";
});
