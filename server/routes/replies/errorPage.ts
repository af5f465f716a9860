import { escapeMarkup } from "./folderListing.ts";

/** For people, who have mistyped an address or followed an old link: says what has happened, and leads on. */
export function errorPage(reason: string): string {
  const text = escapeMarkup(reason);
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${text}</title>
<style>
:root { color-scheme: light dark; font: 17px/1.5 system-ui, sans-serif; }
body { max-width: 34em; margin: 15vh auto; padding: 0 20px; }
h1 { font-size: 1.6em; line-height: 1.3; overflow-wrap: anywhere; }
li { padding: 6px 0; }
</style>
</head>
<body>
<h1>${text}</h1>
<p>This server has</p>
<ul>
<li><a href="/">the start, with all scores</a></li>
<li><a href="/velmora/docs/">the help</a></li>
<li><a href="/host">the server console</a></li>
</ul>
</body>
</html>
`;
}
