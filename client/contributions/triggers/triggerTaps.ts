import { makeListeners } from "../../core/listeners.ts";
import type { TriggerNote } from "../annotations.ts";

/** A performer has tapped a note that sounds. The element is what lights up for it. */
const taps = makeListeners<[note: TriggerNote, light: HTMLElement]>("[annotations] A trigger failed:");

export const onTriggerTap = taps.add;
export const tellTriggerTap = taps.tell;
