import { readFile } from "node:fs/promises";
import { isReadInOneGo } from "../../inOneGo.ts";
import { isObject, type JsonObject } from "../../jsonObject.ts";
import { readableJson } from "../../projects/readableJson.ts";
import { rename } from "../../projects/rename.ts";
import { replaceFile } from "../../projects/replaceFile.ts";
import { Refusal, TOO_LARGE } from "./refusal.ts";

/** A JSON file that holds one object; undefined when there is none. */
export async function readObjectFile(path: string): Promise<JsonObject | undefined> {
  const text = await readFile(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code === "ENOENT" || error.code === "ENOTDIR") return undefined;
    throw error;
  });
  if (text === undefined) return undefined;
  const value = parse(text);
  if (isObject(value)) return value;
  throw new Refusal(500, `The file ${path} is damaged: it is not complete JSON.`);
}

/** A damaged file was most likely edited by hand: it is set aside, not written over. */
export async function replaceObjectFile(path: string, content: JsonObject): Promise<void> {
  const forms = [readableJson(content), JSON.stringify(content)];
  const text = forms.map((form) => Buffer.from(`${form}\n`)).find(isReadInOneGo);
  if (!text) throw new Refusal(413, TOO_LARGE);
  const isDamaged = await readObjectFile(path).then(
    () => false,
    (error) => error instanceof Refusal,
  );
  if (isDamaged) await rename(path, `${path}.damaged-${Date.now()}`);
  await replaceFile(path, text);
}

function parse(text: Buffer): unknown {
  try {
    return isReadInOneGo(text) ? JSON.parse(text.toString("utf8").replace(/^\uFEFF/, "")) : undefined;
  } catch {
    return undefined;
  }
}
