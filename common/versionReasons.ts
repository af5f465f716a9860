/** Why the server keeps a state of the score for good, as the list of versions says it. */
export const VERSION_REASONS = {
  writtenOver: "before another program saved it",
  fromElsewhere: "as another program saved it",
  byAnother: "before somebody else's change",
  cuesGone: "before a save without its cues",
  upload: "before an upload",
  wentBack: "before an earlier state came back",
} as const;
