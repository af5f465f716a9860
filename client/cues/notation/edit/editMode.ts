let on = false;

/** While notation is edited, its notes are selected and moved, and never fire. */
export function isNotationEditModeOn(): boolean {
  return on;
}

export function setNotationEditMode(next: boolean): void {
  on = next;
}
