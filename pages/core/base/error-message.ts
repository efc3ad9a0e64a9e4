/** For failures whose own words are fit for the seller. */
export function errorMessage(error: unknown, fallback: string): string {
  return (error instanceof Error && error.message) || fallback;
}

/** What the host says of its own failure. The bridge puts English words before it. */
export const hostErrorMessage = (error: unknown): string =>
  errorMessage(error, '').replace(/^Error invoking remote method '.*?': (?:\w+: )?/, '');
