/** When a file on the server was saved, in ms since the epoch, to the second; as far as the answer says so. */
export const savedAt = ({ headers }: Response): number | undefined =>
  Date.parse(headers.get("Last-Modified") ?? "") || undefined;
