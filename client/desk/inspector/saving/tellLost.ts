/*
 * Builds the text that tells an author which saved edits a score has lost. The edits are split by
 * `isDrawn`, each part that has members gets its own passage, and a last sentence points to the
 * kept version if there is one. Both passages open with the same count by kind. An empty list
 * without a version gives an empty string.
 */
import { type SavedEdit, shownBy } from "../../../parser/edits/savedEdits.ts";

const MOST_NAMED = 3;
const LONGEST = 60;

/** `version` says when the score was kept as it was before. */
export function tellLost(lost: readonly SavedEdit[], version: string | null): string {
  const dropped = lost.filter(({ isDrawn }) => isDrawn);
  const others = lost.filter((one) => !dropped.includes(one));
  return [
    ...(dropped.length > 0 ? [tellDropped(dropped)] : []),
    ...(others.length > 0 ? [tellWrittenOver(others)] : []),
    ...(version ? [`File, Score Versions… has the score as it was, kept ${version}.`] : []),
  ].join(" ");
}

function tellDropped(lost: readonly SavedEdit[]): string {
  const { what, have } = counted(lost);
  return `${what} ${have} gone from this score with its last save, and what bore them is still there. As “Plain SVG”, drawing programs leave out the names of shapes and layers: those of rehearsal marks, lines and parts, and the cues that are written as names.`;
}

function tellWrittenOver(lost: readonly SavedEdit[]): string {
  const { what, have } = counted(lost);
  const told = `${what} saved in this score ${have} been written over, most likely by a drawing program that still had the older score open.`;
  // Edits lost in another way still count in the first sentence, but are not named.
  const gone = lost.filter((one) => one.lost === "gone").map(nameOf);
  if (gone.length === 0) return told;
  // With five gone, three are named and `more` is 2, so the list ends in “and 2 more”. With three
  // or fewer it is zero or negative, and nothing is added.
  const more = gone.length - MOST_NAMED;
  const names = listed([...gone.slice(0, MOST_NAMED), ...(more > 0 ? [`${more} more`] : [])]);
  return `${told} What cannot be brought back, since the drawing has changed there: ${names}.`;
}

/** "A cue and 2 groups". That a layer is one belongs to its name. */
function counted(lost: readonly SavedEdit[]): { readonly what: string; readonly have: string } {
  // Where these edits are all there is, they are counted after all, so that the sentence has a
  // subject.
  const others = lost.filter(
    ({ change }) => !("attribute" in change && change.attribute === "inkscape:groupmode"),
  );
  const kinds = (others.length > 0 ? others : lost).map(kindOf);
  const parts = [...new Set(kinds)].map((kind) => {
    const count = kinds.filter((one) => one === kind).length;
    return count === 1 ? `a ${kind}` : `${count} ${kind}s`;
  });
  const what = listed(parts);
  // The verb goes by the number of edits, not of kinds: two cues make one part, “2 cues”, and
  // still need “have”.
  return {
    what: what.charAt(0).toUpperCase() + what.slice(1),
    have: kinds.length === 1 ? "has" : "have",
  };
}

function kindOf({ change, isDrawn }: SavedEdit): string {
  switch (change.edit) {
    case "set-svg-attr":
      return change.attribute && isDrawn ? "name" : "cue";
    case "insert-svg-elements":
      return "fader";
    case "group-elements":
    case "wrap-svg-element":
      return "group";
    default:
      return "cue";
  }
}

/** A cue by its own words. */
function nameOf(one: SavedEdit): string {
  const { change } = one;
  const kind = kindOf(one);
  const name = change.edit === "set-svg-attr" ? change.value : shownBy(one);
  // A name of 61 characters keeps its first 60 and gains an ellipsis; one of 60 stays whole.
  const short = name.length > LONGEST ? `${name.slice(0, LONGEST)}…` : name;
  return kind === "cue" ? `“${short}”` : `the ${kind} “${short}”`;
}

function listed(words: readonly string[]): string {
  // Without the first branch a lone word would come out with “ and ” before it.
  return words.length < 2 ? words.join("") : `${words.slice(0, -1).join(", ")} and ${words.at(-1)}`;
}
