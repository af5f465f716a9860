import { onConnect, onMessage } from "../../core/room.ts";
import { versionOf } from "../../files/projectFiles.ts";
import { project } from "../../state/project.ts";
import { forgetAudioFile, knownSounds } from "./audioFiles.ts";

/** Sounds that are written again are heard anew, on every page. */
onMessage("project_data_refreshed", ({ project: where, source, path }) => {
  if (source !== "audio_files" || where !== project.currentProject || !path) return;
  const below = [...knownSounds.keys()].filter((file) => file.startsWith(`${path}/`));
  for (const file of [path, ...below]) forgetAudioFile(file);
});

/** What was said while the line was down has not come. */
onConnect(async () => {
  for (const [file, sound] of [...knownSounds]) {
    if (!sound.address) continue;
    const answer = await fetch(sound.address, { method: "HEAD", cache: "no-cache" }).catch(() => null);
    const isOther = answer?.status === 404 || (answer?.ok && versionOf(answer) !== sound.version);
    if (isOther && knownSounds.get(file)?.version === sound.version) forgetAudioFile(file);
  }
});
