import type { ReadableFile } from "../../common/audio/wave.ts";

/**
 * Why a browser refuses a sound or film file that is there. "foreign": this device does not play files of its kind.
 * "unsure": it does, but this one is damaged, or its encoding is one that the device lacks. "damaged": no device plays it.
 */
export type MediaFault = "foreign" | "unsure" | "damaged";

/** Kinds that not every device plays, or not in each of their encodings, by how their files begin. */
const KINDS: readonly { readonly mark: string; readonly at?: number; readonly type: string }[] = [
  { mark: "OggS", type: "audio/ogg" },
  { mark: "\x1a\x45\xdf\xa3", type: "video/webm" },
  { mark: "fLaC", type: "audio/flac" },
  { mark: "FORM", type: "audio/aiff" },
  { mark: "caff", type: "audio/x-caf" },
  { mark: "\x30\x26\xb2\x75", type: "audio/x-ms-wma" },
  { mark: "ftyp", at: 4, type: "video/mp4" },
];

/** `plays` answers for a type as media elements do: "" means no. */
export async function faultOf(
  file: ReadableFile,
  plays = (type: string): string => document.createElement("video").canPlayType(type),
): Promise<MediaFault> {
  const head = String.fromCharCode(...new Uint8Array(await file.slice(0, 16).arrayBuffer()));
  const kind = KINDS.find(({ mark, at = 0 }) => head.startsWith(mark, at));
  if (!kind) return "damaged";
  return plays(kind.type) === "" ? "foreign" : "unsure";
}
