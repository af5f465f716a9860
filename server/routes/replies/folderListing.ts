export interface ListedEntry {
  readonly name: string;
  readonly isFolder: boolean;
}

/** The page that answers a folder's address. Clients read its double-quoted `href`s, one for each entry. */
export function folderListing(folder: readonly string[], entries: readonly ListedEntry[]): string {
  const rows = entries.map(({ name, isFolder }) => {
    const slash = isFolder ? "/" : "";
    return `<li><a href="/${writePath([...folder, name])}${slash}">${escapeMarkup(name)}${slash}</a></li>`;
  });
  const title = escapeMarkup(`/${folder.join("/")}/`);
  return `<!doctype html>
<html lang="en">
<head><meta charset="utf-8"><title>${title}</title></head>
<body>
<h1>${title}</h1>
<ul>
${rows.join("\n")}
</ul>
</body>
</html>
`;
}

export function escapeMarkup(text: string): string {
  return text.replace(/&/g, "&amp;").replace(/</g, "&lt;").replace(/>/g, "&gt;").replace(/"/g, "&quot;");
}

function writePath(names: readonly string[]): string {
  return names.map(encodeURIComponent).join("/");
}
