import { randomSuffix } from "../../../common/randomSuffix.ts";

const NAMED = /@(?:-webkit-)?keyframes\s+([\w-]+)/g;
/** Where a keyframes rule gets its name, and where an animation calls it. */
const NAMING = /(?:@(?:-webkit-)?keyframes\s|\banimation(?:-name)?\s*:)[^;{}]*/g;

/** The document knows keyframes by their name alone: those of a drawing that joins it make way for the others. */
export function keepKeyframesApart(part: Element): void {
  const names = keyframesIn([part]);
  if (names.size === 0) return;
  const taken = keyframesIn([document.documentElement]);
  renameKeyframes([part], new Set([...names].filter((name) => taken.has(name))));
}

/** Gives keyframes names that nothing else has, wherever the parts say them. */
export function renameKeyframes(parts: readonly Element[], names = keyframesIn(parts)): void {
  if (names.size === 0) return;
  const suffix = `-${randomSuffix()}`;
  const rename = (text: string) =>
    text.replaceAll(NAMING, (naming) =>
      naming.replaceAll(/[\w-]+/g, (word) => (names.has(word) ? word + suffix : word)),
    );
  for (const part of parts) {
    for (const style of part.querySelectorAll("style")) style.textContent = rename(style.textContent ?? "");
    for (const element of part.querySelectorAll('[style*="animation"]')) {
      element.setAttribute("style", rename(element.getAttribute("style") ?? ""));
    }
  }
}

function keyframesIn(parts: readonly Element[]): Set<string> {
  const sheets = parts.flatMap((part) => [...part.querySelectorAll("style")]);
  return new Set(
    sheets.flatMap(({ textContent }) => Array.from(textContent.matchAll(NAMED), ([, name]) => name!)),
  );
}
