/**
 * The server may have been updated since the page was opened. What a script imports from then on belongs to the new
 * program, which would start here beside the one that plays.
 */
const { dataset } = document.documentElement;

if (dataset.program) throw new Error("Velmora has been updated since this page was opened: reload the page.");
dataset.program = "started";
