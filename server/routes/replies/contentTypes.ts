import { extname } from "node:path";

interface ContentType {
  readonly type: string;
  /** Worth compressing, and small enough in memory to be read whole. */
  readonly text: boolean;
}

const text = (type: string): ContentType => ({ type, text: true });
const media = (type: string): ContentType => ({ type, text: false });

const byEnding = new Map<string, ContentType>([
  [".js", text("text/javascript; charset=utf-8")],
  [".mjs", text("text/javascript; charset=utf-8")],
  [".css", text("text/css; charset=utf-8")],
  [".txt", text("text/plain; charset=utf-8")],
  [".json", text("application/json; charset=utf-8")],
  [".map", text("application/json; charset=utf-8")],
  // A drawing may declare another encoding itself; a charset here would win over it.
  [".svg", text("image/svg+xml")],
  [".svgz", text("image/svg+xml")],
  [".png", media("image/png")],
  [".jpg", media("image/jpeg")],
  [".jpeg", media("image/jpeg")],
  [".gif", media("image/gif")],
  [".webp", media("image/webp")],
  [".woff2", media("font/woff2")],
  [".wav", media("audio/wav")],
  [".mp3", media("audio/mpeg")],
  [".ogg", media("audio/ogg")],
  [".aac", media("audio/aac")],
  [".flac", media("audio/flac")],
  [".aif", media("audio/aiff")],
  [".aiff", media("audio/aiff")],
  [".m4a", media("audio/mp4")],
  [".webm", media("video/webm")],
  [".mp4", media("video/mp4")],
  [".m4v", media("video/mp4")],
  [".mov", media("video/quicktime")],
]);

/** Pages are left out: an uploaded "x.html" must not run as a page of this server, whose own pages name their type. */
export function contentTypeOf(file: string): ContentType {
  return byEnding.get(extname(file).toLowerCase()) ?? media("application/octet-stream");
}

export const htmlPage = text("text/html; charset=utf-8");
