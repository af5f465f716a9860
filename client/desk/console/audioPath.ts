import { askServer, reasonOf } from "../../core/askServer.ts";
import { logOutput } from "./consoleLog.ts";

/** `audiopath()` tells in which other folder the server finds sounds. The host chooses it, where no score's script can. */
export async function handleAudioPath(argument: string): Promise<void> {
  if (!["", "status"].includes(argument.trim())) {
    logOutput("audiopath: the folder is chosen at /host, on the computer that runs the server", "err");
    return;
  }
  try {
    const { active, path } = await askServer<{ active: boolean; path: string }>("/api/audio-search-path");
    logOutput(`audiopath: ${active ? path : "not set"}`, "ok");
  } catch (error) {
    logOutput(`audiopath query failed: ${reasonOf(error)}`, "err");
  }
}
