import { makeListeners } from "../core/listeners.ts";

const switched = makeListeners("[bars] A button does not show how things stand:");

/** Called when something has been switched that a button shows. */
export const onSwitched = switched.add;

/** For code that switches something: by a cue, a preference or the room, too. */
export const tellSwitched = (): void => switched.tell();
