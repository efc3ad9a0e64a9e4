/** A refusal of the program itself. Its message was written for the seller and is shown as it stands. */
export class Refusal extends Error {
  /** For refusals that callers tell from others. */
  readonly code: string | undefined;

  constructor(message: string, { code, ...options }: ErrorOptions & { code?: string } = {}) {
    super(message, options);
    this.code = code;
  }
}
