/** Cuts what stands in a cue's parentheses, or a pattern's, at the commas that lie in no others. */
export function splitParameters(text: string): string[] {
  const pieces = [""];
  let depth = 0;
  let quote = "";
  for (const character of text) {
    if (quote) {
      if (character === quote) quote = "";
    } else if (character === '"' || character === "'") quote = character;
    else if ("([{".includes(character)) depth += 1;
    else if (")]}".includes(character)) depth -= 1;
    if (character === "," && depth === 0 && !quote) pieces.push("");
    else pieces.push(pieces.pop() + character);
  }
  return pieces.map((piece) => piece.trim()).filter(Boolean);
}

/** The text of one cue with this parameter, as the last when it had none. Null takes it out. */
export function withParameter(cue: string, name: string, value: string | null): string {
  const [start, end] = [cue.indexOf("(") + 1, cue.lastIndexOf(")")];
  if (start === 0 || end < start) return cue;
  const written = value === null ? [] : [`${name}:${value}`];
  const all = splitParameters(cue.slice(start, end));
  const isIt = (parameter: string) => parameter.slice(0, parameter.indexOf(":")).trim() === name;
  const at = all.findIndex(isIt);
  const next =
    at < 0
      ? [...all, ...written]
      : all.flatMap((each, index) => (index === at ? written : isIt(each) ? [] : each));
  return `${cue.slice(0, start)}${next.join(", ")}${cue.slice(end)}`;
}
