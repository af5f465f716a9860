// Which Node runs this, and whether Velmora does on it: an older one would end in a stack trace somewhere in the middle.
const [major, minor] = process.versions.node.split(".").map(Number);

/** The versions that "engines" in `package.json` names. */
const works = major === 20 ? minor >= 12 : major >= 22;

export function ensureNode() {
  if (works) return;
  console.error(
    `Velmora needs Node.js 20.12, or 22 and later, and this is ${process.versions.node}.\n` +
      "Install the current one from https://nodejs.org, open a new terminal, and start Velmora again.",
  );
  process.exit(1);
}
