/** When a file on the server was saved, in ms since the epoch; as far as the answer says so. */
export const savedAt = ({ headers }: Response): number | undefined =>
  Number(headers.get("Saved-At")) || Date.parse(headers.get("Last-Modified") ?? "") || undefined;
