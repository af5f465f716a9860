import { reasonOf } from "../../core/askServer.ts";
import { logOutput } from "./consoleLog.ts";

/** The answers of the route to all three questions; which parts there are depends on the question. */
interface AudioPathReply {
  readonly active?: boolean;
  readonly ok?: boolean;
  readonly path?: string;
  readonly directories?: readonly string[];
  readonly files?: readonly string[];
  readonly error?: string;
}

/** `audiopath(/music/samples)` has the server look for sounds in one more folder; empty asks which one. */
export async function handleAudioPath(argument: string): Promise<void> {
  const path = argument.trim().replace(/^["']/, "").replace(/["']$/, "").trim();
  if (path === "" || path === "status") await query();
  else if (["clear", "none", "off"].includes(path)) await clear();
  else await choose(path);
}

async function query(): Promise<void> {
  try {
    const { active, path } = await ask();
    logOutput(`audiopath: ${active ? path : "not set"}`, "ok");
  } catch (error) {
    logOutput(`audiopath query failed: ${reasonOf(error)}`, "err");
  }
}

async function clear(): Promise<void> {
  try {
    const { ok, error } = await ask({ method: "DELETE" });
    if (ok) logOutput("audiopath: cleared", "ok");
    else logOutput(`audiopath clear failed${error ? `: ${error}` : ""}`, "err");
  } catch (error) {
    logOutput(`audiopath clear failed: ${reasonOf(error)}`, "err");
  }
}

async function choose(audioPath: string): Promise<void> {
  try {
    const {
      ok,
      path,
      directories = [],
      files = [],
      error,
    } = await ask({
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ audioPath }),
    });
    if (!ok) {
      logOutput(`audiopath: ${error} (${path ?? audioPath})`, "err");
      return;
    }
    const parts = [`audiopath: ${path}`];
    if (directories.length > 0) parts.push(`dirs: ${directories.join(", ")}`);
    if (files.length > 0) parts.push(`files: ${files.length}`);
    logOutput(parts.join(" | "), "ok");
  } catch (error) {
    logOutput(`audiopath failed: ${reasonOf(error)}`, "err");
  }
}

/** A refusal is an answer as well: it says why. */
async function ask(request?: RequestInit): Promise<AudioPathReply> {
  return (await fetch("/api/audio-search-path", request)).json();
}
