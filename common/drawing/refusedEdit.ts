/** An edit that cannot be made. The text is for the person who asked. */
export class RefusedEdit extends Error {
  /** Of the HTTP answer. */
  readonly status: number;
  /** A line for the log. */
  readonly warning: string | undefined;

  constructor(message: string, status = 400, warning?: string) {
    super(message);
    this.status = status;
    this.warning = warning;
  }
}
