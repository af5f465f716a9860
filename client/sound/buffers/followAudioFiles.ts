import { onConnect, onMessage } from "../../core/room.ts";
import { versionOf } from "../../files/projectFiles.ts";
import { project } from "../../state/project.ts";
import { audioBufferCache, fetchAudioBuffer, forgetAudioFile, servedFiles } from "./audioFiles.ts";

/** Sounds that are written again are heard anew, on every page. */
onMessage("project_data_refreshed", ({ project: where, source, path }) => {
  if (source !== "audio_files" || where !== project.currentProject || !path) return;
  const below = [...audioBufferCache.keys()].filter((file) => file.startsWith(`${path}/`));
  for (const file of [path, ...below]) renew(file);
});

/** What was said while the line was down has not come. */
onConnect(async () => {
  for (const [file, { address, version }] of [...servedFiles]) {
    const answer = await fetch(address, { method: "HEAD", cache: "no-cache" }).catch(() => null);
    const isOther = answer?.status === 404 || (answer?.ok && versionOf(answer) !== version);
    if (isOther && servedFiles.get(file)?.version === version) renew(file);
  }
});

/** What was ready to be played is ready again. */
function renew(file: string): void {
  const wasReady = audioBufferCache.has(file);
  forgetAudioFile(file);
  if (wasReady) fetchAudioBuffer(file, { isAwaited: false }).catch(() => {});
}
