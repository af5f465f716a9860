/** What the editors of notes and sounds have in common. There is one at a time, and no Escape throws away what is in it. */
export const EDITOR_PANEL = {
  id: "contribution-editor",
  headClass: "vlm-anno-editor-header",
  ignoresEscape: true,
} as const;
