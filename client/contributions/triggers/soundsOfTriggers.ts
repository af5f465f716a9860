import { onSoundTrashed, registerSoundUser } from "../../library/soundsInUse.ts";
import { annotations } from "../annotations.ts";
import { audioObjects } from "../audioObjects/audioObjects.ts";

/** The library marks what notes and placed sounds play. */
registerSoundUser(() =>
  [...audioObjects.items(), ...annotations.items()].flatMap((item) =>
    "trigger" in item && item.trigger?.source?.path ? [item.trigger.source.path] : [],
  ),
);

/** A placed sound goes with its file; a note keeps its text. */
onSoundTrashed((path) => {
  const silent = audioObjects.items().filter(({ trigger }) => {
    const played = trigger.source?.path ?? "";
    return played === path || played.startsWith(`${path}/`);
  });
  audioObjects.batch(() => {
    for (const { id } of silent) audioObjects.remove(id);
  });
  for (const { id } of silent) console.log(`[audio] ${id} has gone with ${path}`);
});
