import { fetchFresh } from "../../files/pageFiles.ts";
import { reachFile } from "../../files/projectFiles.ts";
import { textOf as readText } from "../../files/textOf.ts";
import { projectPath } from "../../state/project.ts";
import { readItem, splitContent, type TextItem } from "./splitContent.ts";
import { type TextCueParams, textOf, unquote } from "./textParams.ts";

/** What a cue shows: the entries of its list, or the parts of its text, which may lie in a file. */
export async function loadContent({ content, unit, wrap }: TextCueParams): Promise<TextItem[]> {
  if (Array.isArray(content)) return content.map((entry) => readItem(unquote(textOf(entry))));
  const text = unquote(textOf(content));
  if (!/\.txt$/i.test(text)) return splitContent(text, unit, { wrap });
  const file = await readTextFile(text);
  return file === null
    ? [{ text: `[Missing file: ${text}]`, dur: null }]
    : splitContent(file, unit, { wrap });
}

/** In the project, also where older ones keep their texts, then among those of all projects. */
async function readTextFile(name: string): Promise<string | null> {
  const path = name.split("/").map(encodeURIComponent).join("/");
  const places = name.startsWith("/")
    ? [name]
    : [projectPath("texts") + path, projectPath("text") + path, `shared/text/${path}`];
  for (const place of places) {
    const text = isOnThisServer(place) ? await read(place) : null;
    if (text !== null) return text;
  }
  return null;
}

/** Two slashes begin the name of another machine. */
function isOnThisServer(place: string): boolean {
  return !/^[/\\]{2}/.test(place) && new URL(place, document.baseURI).origin === location.origin;
}

async function read(place: string): Promise<string | null> {
  try {
    const response = await fetchFresh(await reachFile(place));
    return response.ok ? await readText(response) : null;
  } catch {
    return null;
  }
}
