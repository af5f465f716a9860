/**
 * The names in an address path, each decoded once; undefined when one of them is no plain name, or
 * hidden. "%252e" stays "%2e": a name, not a way out.
 */
export function readPathNames(address: string): string[] | undefined {
  const path = address
    .replace(/[?#].*$/s, "")
    .replace(/^\//, "")
    .replace(/\/$/, "");
  if (path === "") return [];
  const names: string[] = [];
  for (const element of path.split("/")) {
    const name = decode(element);
    if (name === undefined || name === "" || name.startsWith(".") || /[/\\\0]/.test(name)) return undefined;
    names.push(name);
  }
  return names;
}

export function writePath(names: readonly string[]): string {
  return names.map(encodeURIComponent).join("/");
}

function decode(element: string): string | undefined {
  try {
    return decodeURIComponent(element);
  } catch {
    return undefined;
  }
}
