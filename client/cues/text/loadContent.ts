import { fetchToShow } from "../../files/keptFiles.ts";
import { reachFile } from "../../files/projectFiles.ts";
import { textOf as readText } from "../../files/textOf.ts";
import { projectPath } from "../../state/project.ts";
import { readItem, splitContent, type TextItem } from "./splitContent.ts";
import { type TextCueParams, textOf, unquote } from "./textParams.ts";

/** What a cue shows: the entries of its list, or the parts of its text, which may lie in a file. */
export async function loadContent({ content, unit, wrap }: TextCueParams): Promise<TextItem[]> {
  if (Array.isArray(content)) return content.map((entry) => readItem(unquote(textOf(entry))));
  const text = unquote(textOf(content));
  if (!isTextFile(text)) return splitContent(text, unit, { wrap });
  const file = await readTextFile(text);
  return file === null
    ? [{ text: `[Missing file: ${text}]`, dur: null }]
    : splitContent(file, unit, { wrap });
}

/** Where the file of a cue may lie; none for one that says its words itself. */
export function placesOfContent({ content }: Pick<TextCueParams, "content">): string[] {
  const text = unquote(textOf(content));
  return isTextFile(text) ? placesOf(text) : [];
}

const isTextFile = (text: string): boolean => /\.txt$/i.test(text);

async function readTextFile(name: string): Promise<string | null> {
  for (const place of placesOf(name)) {
    const text = await read(place);
    if (text !== null) return text;
  }
  return null;
}

/** In the project, also where older ones keep their texts, then among those of all projects. */
function placesOf(name: string): string[] {
  const path = name.split("/").map(encodeURIComponent).join("/");
  const places = name.startsWith("/")
    ? [name]
    : [projectPath("texts") + path, projectPath("text") + path, `shared/text/${path}`];
  return places.filter(isOnThisServer);
}

/** Whether a place is on this server: two slashes begin the name of another machine. */
function isOnThisServer(place: string): boolean {
  return !/^[/\\]{2}/.test(place) && new URL(place, document.baseURI).origin === location.origin;
}

async function read(place: string): Promise<string | null> {
  try {
    const response = await fetchToShow(await reachFile(place));
    return response.ok ? await readText(response) : null;
  } catch {
    return null;
  }
}
