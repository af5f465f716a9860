/*
 * Reads the version from VERSION in the root, trimmed of whitespace.
 */
import { readFileSync } from "node:fs";

export default function () {
  return { version: readFileSync(new URL("../../../../VERSION", import.meta.url), "utf8").trim() };
}
