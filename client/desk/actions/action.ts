import { isStartScreenShown } from "../../projects/choose/startScreen.ts";
import { modes } from "../../state/modes.ts";
import { isMusicOpen } from "../../state/openMusic.ts";
import type { KeyRow } from "../../ui/keyTable.ts";
import { showNotice } from "../../ui/noticeBar.ts";
import type { Sign } from "../../ui/signPicture.ts";
import { tellSwitched } from "../../ui/switches.ts";

/** What performers can have the page do by a key, a button, the main menu or a pedal. */
export interface Action extends KeyRow {
  readonly label: string;
  /** In the list of shortcuts, for actions that share a line there, such as a step back and one forward. */
  readonly listedAs?: string;
  /** Whatever has the focus, such as a list, has the key first, and the scripts of a score hear of it as well. */
  readonly yields?: true;
  /** The key, held with Alt and Shift, works in every window, and also while somebody types. */
  readonly always?: true;
  /** Held down, the key does it again and again. */
  readonly repeats?: true;
  /** The id of its button, which says, shows and does what stands here. Its place in the bars is in `index.html`. */
  readonly button?: string;
  /** The sign of a button that has no place there: it comes last among the tools of the top bar. */
  readonly sign?: Sign;
  /** What its button says, where that is more than the label. The key is added to it. */
  readonly tooltip?: string | (() => string);
  /** Draws what its button shows besides, each time something has been switched (`ui/switches.ts`). */
  look?(button: HTMLElement): void;
  /** False for what the bar or the main menu offers anyway; all else stands there by its group, for fingers. */
  readonly menu?: false;
  /** Where the transport is locked, the key does nothing, or is left to others as if it had no use. */
  readonly locked?: "rests" | "off";
  /** Has a use also before any music is in sight. */
  readonly anywhere?: true;
  /** Its button works also in the conductor's window, which has no score and no keys. */
  readonly conducts?: true;
  /** Where it answers false, there is no button. */
  isPossible?(): boolean;
  isOn?(): boolean;
  run(how: Press): unknown;
}

/** How an action is asked for. */
export interface Press {
  readonly shiftKey: boolean;
  readonly by?: "key" | "button";
}

/** Whether the action has no use now: a locked device keeps authors' tools from sleeves, and most go with music in sight. */
export function isOff({ locked, anywhere }: Action): boolean {
  if (locked === "off" && modes.transportControlsDisabled) return true;
  return !anywhere && (!isMusicOpen() || isStartScreenShown());
}

/** Does it, whoever asks. What fails is told, and the rest of the page goes on. */
export async function perform(action: Action, how: Press = { shiftKey: false }): Promise<void> {
  try {
    await action.run(how);
  } catch (error) {
    console.warn(`[shortcuts] "${action.key ?? ""}" (${action.label}) threw`, error);
    // Some tools come from the server with their first use.
    showNotice(`“${action.label}” does not work at the moment. Try again soon.`);
  }
  tellSwitched();
}
