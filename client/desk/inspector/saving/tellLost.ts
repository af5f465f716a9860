import { type SavedEdit, shownBy } from "../../../parser/edits/savedEdits.ts";

const MOST_NAMED = 3;
const LONGEST = 60;

/** `version` says when the score was kept as it was before. */
export function tellLost(lost: readonly SavedEdit[], version: string | null): string {
  const dropped = lost.filter(({ isDrawn }) => isDrawn);
  const others = lost.filter((one) => !dropped.includes(one));
  return [
    ...(dropped.length > 0 ? [tellDropped(dropped.length)] : []),
    ...(others.length > 0 ? [tellWrittenOver(others)] : []),
    ...(version ? [`File, Score Versions… has the score as it was, kept ${version}.`] : []),
  ].join(" ");
}

function tellDropped(count: number): string {
  return `${count} cues have gone from this score with its last save, and their shapes are still there. As “Plain SVG”, drawing programs leave out the names of shapes, and with them the cues that are written as names.`;
}

function tellWrittenOver(lost: readonly SavedEdit[]): string {
  const kinds = lost.map(kindOf);
  const counted = [...new Set(kinds)].map((kind) => {
    const count = kinds.filter((one) => one === kind).length;
    return count === 1 ? `a ${kind}` : `${count} ${kind}s`;
  });
  const what = listed(counted);
  const have = lost.length === 1 ? "has" : "have";
  const told = `${what.charAt(0).toUpperCase()}${what.slice(1)} saved in this score ${have} been written over, most likely by a drawing program that still had the older score open.`;
  const gone = lost.filter((one) => one.lost === "gone").map(nameOf);
  if (gone.length === 0) return told;
  const more = gone.length - MOST_NAMED;
  const names = listed([...gone.slice(0, MOST_NAMED), ...(more > 0 ? [`${more} more`] : [])]);
  return `${told} What cannot be brought back, since the drawing has changed there: ${names}.`;
}

function kindOf({ change }: SavedEdit): string {
  switch (change.edit) {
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
  const short = name.length > LONGEST ? `${name.slice(0, LONGEST)}…` : name;
  return kind === "cue" ? `“${short}”` : `the ${kind} “${short}”`;
}

function listed(words: readonly string[]): string {
  return words.length < 2 ? words.join("") : `${words.slice(0, -1).join(", ")} and ${words.at(-1)}`;
}
