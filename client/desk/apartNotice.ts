/*
 * Offers a way back to a device that is cut off from the group, by isolated transport or by its
 * network sync. The question is put when a project becomes playable; later switches can only take
 * the notice away.
 */
import { isTransportIsolated } from "../core/room.ts";
import { onProject } from "../state/projectLife.ts";
import { button } from "../ui/dialogCard.ts";
import { openNoticeBar } from "../ui/noticeBar.ts";
import { onSwitched } from "../ui/switches.ts";
import { deisolateTransport } from "./lock/lockButton.ts";
import { isOutside, setNetworkSync } from "./networkSync.ts";

const NOTICE = "apart-notice";

/** A device keeps to itself until somebody takes it back. Weeks later, nobody thinks of the button that did it. */
function tellApart(): void {
  if (!isApart()) return;
  const stay = button("Stay alone", close);
  const back = button("Follow the others", follow, { class: "button button--primary" });
  openNoticeBar(NOTICE, [stay, back])?.message.append(
    "This device goes its own way. When the others play, it stands still.",
  );
}

const isApart = () => isTransportIsolated() || isOutside();

/**
 * Both reasons can hold at once, so each is asked and undone by itself.
 */
function follow(): void {
  if (isTransportIsolated()) deisolateTransport();
  if (isOutside()) setNetworkSync("full");
}

function close(): void {
  document.getElementById(NOTICE)?.remove();
}

onProject("playable", tellApart);
// Closes the notice also when the way back was taken elsewhere, such as by the lock button.
onSwitched(() => {
  if (!isApart()) close();
});
