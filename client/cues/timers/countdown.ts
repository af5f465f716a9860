import type { MessageFields } from "../../../common/messages.ts";
import { onConnect, onMessage, send } from "../../core/room.ts";
import { storage } from "../../core/storage.ts";
import { fireCue } from "../../engine/fireCue.ts";
import { onOtherProject } from "../../state/followedProject.ts";
import { writeClock } from "../../transport/performanceTime.ts";
import { onRemind } from "../../transport/room/remindRoom.ts";
import { onBoxesDismissed, removeTimerBox, timerBox } from "./timerBoxes.ts";

type RoomState = NonNullable<MessageFields<"sync">["state"]>;
type Countdown = NonNullable<RoomState["countdown"]>;

const SEQUENCES_KEY = "velmora.countdownSequences";
/** A new connection has more urgent things to say first. */
const OFFER_AFTER_MS = 300;

const BOX = "countdown";

let isCounting = false;
/** The performer has gone on, and sees it in the bar alone. */
let isDismissed = false;

/** Shows the room's countdown, which the server counts, in the bar and over the score. */
function updateCountdownDisplay(countdown: RoomState["countdown"]): void {
  isCounting = Boolean(countdown);
  isDismissed &&= isCounting;
  const display = document.getElementById("countdown-display");
  if (display) display.style.display = countdown ? "" : "none";
  if (!countdown) {
    removeTimerBox(BOX);
    return;
  }
  if (display) display.title = countdown.cueName;
  const box = isDismissed ? null : timerBox(BOX);
  // A second is shown until it is over.
  for (const id of ["countdown-display", box?.id ?? ""])
    writeClock(id, Math.ceil(countdown.remaining / 1000) * 1000);
}

onBoxesDismissed(() => {
  isDismissed = isCounting;
});

/** Gives the server the sequences that this device keeps, in case it has been started anew. */
function syncCountdownSequences(): void {
  const sequences = storedSequences();
  if (sequences.length > 0) send("countdown_sequences", { sequences });
}

function keepSequences({ countdownSequences: sequences = [] }: RoomState): void {
  if (sequences.length === 0 || storedSequences().length > 0) return;
  storage.set(SEQUENCES_KEY, JSON.stringify(sequences));
  console.log("[Countdown] Synced sequences from server:", sequences.length);
}

/** What cannot be read counts as none. */
function storedSequences(): unknown[] {
  try {
    const stored: unknown = JSON.parse(storage.get(SEQUENCES_KEY) ?? "[]");
    return Array.isArray(stored) ? stored : [];
  } catch {
    return [];
  }
}

/** As the room said it last, and when, in ms of this page's clock. */
let known: {
  readonly countdown: Countdown;
  readonly beginning?: string | undefined;
  readonly at: number;
} | null = null;

/** A server that has just been started counts nothing, until it hears of it. */
function remember({ countdown, beginning, isNew }: RoomState): void {
  if (isNew && known && known.beginning !== beginning) return;
  known = countdown ? { countdown, beginning, at: performance.now() } : null;
}

function remindOfCountdown(): void {
  if (!known?.countdown.running) return;
  const { cueName, remaining, onComplete } = known.countdown;
  const duration = Math.max(0, remaining - (performance.now() - known.at));
  send("countdown_control", { action: "start", cueName, duration, onComplete });
}

onRemind(remindOfCountdown);
onOtherProject(() => {
  known = null;
  updateCountdownDisplay(null);
});
onConnect(() => setTimeout(syncCountdownSequences, OFFER_AFTER_MS));
onMessage("sync", ({ state }) => {
  if (!state) return;
  remember(state);
  updateCountdownDisplay(state.countdown);
  keepSequences(state);
});
onMessage("countdown_cue_complete", ({ cueName, onComplete }) => {
  if (!onComplete) return;
  console.log(`[Countdown] Cue "${cueName}" completed -> dispatching: ${onComplete}`);
  fireCue(onComplete, { force: true });
});
