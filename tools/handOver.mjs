import { spawnSync } from "node:child_process";
import { statSync } from "node:fs";

/**
 * Gives what an administrator has made in a folder to its owner: after one `sudo npm start`, nobody else could bring it up
 * to date. A file that has another name elsewhere stays: anybody may have linked it here.
 *
 * @param {string} folder
 * @param {{ uid: number, gid: number }} owner
 * @param {number} depth how many folders below it as well
 */
export function handOver(folder, owner = statSync(folder), depth = 1000) {
  const { uid, gid } = owner;
  if (process.getuid?.() !== 0 || uid === 0) return;
  const giving = ["-exec", "chown", "-h", `${uid}:${gid}`, "{}", "+"];
  const made = ["-user", "0", "(", "-type", "d", "-o", "-links", "1", ")"];
  const { status, stderr } = spawnSync("find", [folder, "-maxdepth", `${depth}`, ...made, ...giving], {
    encoding: "utf8",
  });
  if (status !== 0) console.warn(`Some of ${folder} stays the administrator's. ${stderr ?? ""}`);
}
