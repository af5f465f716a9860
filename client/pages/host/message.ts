export type Say = (text: string, tone?: "success" | "error" | "warning") => void;

/** The line of a section that tells how things went; empty, it is not there. */
export function messageLine(id: string): Say {
  const line = document.getElementById(id)!;
  return (text, tone) => {
    line.textContent = text;
    line.dataset.tone = tone ?? "";
  };
}
