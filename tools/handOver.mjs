import { spawnSync } from "node:child_process";
import { statSync } from "node:fs";

/**
 * Gives what an administrator has made in a folder to its owner: after one `sudo npm start`, nobody else could bring it up
 * to date.
 *
 * @param {string} folder
 * @param {{ uid: number, gid: number }} owner
 */
export function handOver(folder, owner = statSync(folder)) {
  const { uid, gid } = owner;
  if (process.getuid?.() !== 0 || uid === 0) return;
  const giving = ["-exec", "chown", "-h", `${uid}:${gid}`, "{}", "+"];
  const { status, stderr } = spawnSync("find", [folder, "-user", "0", ...giving], { encoding: "utf8" });
  if (status !== 0) console.warn(`Some of ${folder} stays the administrator's. ${stderr ?? ""}`);
}
