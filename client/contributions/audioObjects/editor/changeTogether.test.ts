/*
 * Runs changedTogether over a table of single objects, without any dialog or store. The rows cover
 * the three places where a level can stand: the playback gain, the synth amp and the text of a
 * cue.
 */
import { expect, test } from "vitest";
import type { TriggerConfig } from "../../triggers/triggerConfig.ts";
import type { BulkChanges } from "./bulkEditor.ts";
import { changedTogether } from "./changeTogether.ts";

// A row holds its name, the trigger before, the change and the part expected after. The file has
// no gain, so it counts from 1: 1 - 0.25 = 0.75.
test.each<[string, TriggerConfig, BulkChanges, Partial<TriggerConfig>]>([
  ["a file", { type: "audio" }, { ampAdjust: -0.25 }, { playback: { gain: 0.75 } }],
  [
    "what is loud already",
    { type: "audio", playback: { gain: 1.5 } },
    { ampAdjust: 0.1 },
    { playback: { gain: 1.5 } },
  ],
  ["a synth", { type: "synth" }, { ampAdjust: -0.6 }, { synth: { amp: 0 } }],
  [
    "a cue written by hand",
    { type: "audio", dslOverride: "audio(src:a, amp:0.95, playback:[bo])" },
    { ampAdjust: 0.1, playbackClients: ["Stage Left"] },
    { dslOverride: 'audio(src:a, amp:1.00, playback:["Stage Left"])' },
  ],
  [
    "a cue that everybody plays from now on",
    { type: "audio", dslOverride: "audio(src:a, playback:[bo])" },
    { ampAdjust: 0, playbackClients: [] },
    { dslOverride: "audio(src:a)" },
  ],
])("%s is changed with the others", (_, trigger, changes, expected) => {
  // The cast will do because changedTogether reads nothing but the trigger of the object.
  const object = { trigger } as Parameters<typeof changedTogether>[0];
  expect(changedTogether(object, changes)).toMatchObject({ trigger: expected });
});
