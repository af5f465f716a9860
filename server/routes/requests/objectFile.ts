import { readFile } from "node:fs/promises";
import { basename } from "node:path";
import { isReadInOneGo } from "../../inOneGo.ts";
import { isObject, type JsonObject } from "../../jsonObject.ts";
import { readableJson } from "../../projects/readableJson.ts";
import { rename } from "../../projects/rename.ts";
import { replaceFile } from "../../projects/replaceFile.ts";
import { Refusal, TOO_LARGE } from "./refusal.ts";

/** What a file holds that somebody has edited by hand, and not finished. */
export class DamagedFile extends Refusal {
  constructor(path: string) {
    super(500, `The file ${path} is damaged: it is not complete JSON.`);
  }
}

/**
 * A JSON file that holds one object; undefined when there is none. Refused where that is too large to be changed: one from
 * elsewhere may be. Pages are sent it as it is.
 */
export async function readObjectFile(path: string): Promise<JsonObject | undefined> {
  const text = await readFile(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code === "ENOENT" || error.code === "ENOTDIR") return undefined;
    throw error;
  });
  if (text === undefined) return undefined;
  if (!isReadInOneGo(text))
    throw new Refusal(413, `${basename(path)} is too large for the server to change.`);
  const value = parse(text);
  if (isObject(value)) return value;
  throw new DamagedFile(path);
}

/** A damaged file is set aside, not written over. */
export async function replaceObjectFile(path: string, content: JsonObject): Promise<void> {
  const forms = [readableJson(content), JSON.stringify(content)];
  const text = forms.map((form) => Buffer.from(`${form}\n`)).find(isReadInOneGo);
  if (!text) throw new Refusal(413, TOO_LARGE);
  const isDamaged = await readObjectFile(path).then(
    () => false,
    (error) => error instanceof DamagedFile,
  );
  if (isDamaged) await rename(path, `${path}.damaged-${Date.now()}`);
  await replaceFile(path, text);
}

function parse(text: Buffer): unknown {
  try {
    return JSON.parse(text.toString("utf8").replace(/^\uFEFF/, ""));
  } catch {
    return undefined;
  }
}
