import { fieldsOf } from '../bridge/read-arguments.ts';

/** No connection came about that could carry the request, so not a byte of it has left. */
export class NoConnectionError extends Error {
  constructor(cause: unknown) {
    super('no connection came about', { cause });
    this.name = 'NoConnectionError';
  }
}

/** An error of any other kind proves nothing: the request may have arrived. */
export const hasNeverLeft = (error: unknown): boolean => error instanceof NoConnectionError;

/** The client itself says only that it failed. Its deepest cause knows why, or holds one error for each address it tried. */
export function connectionError(error: unknown): unknown {
  const { cause } = fieldsOf(error);
  if (cause) return connectionError(cause);
  return error instanceof AggregateError ? error.errors[0] : error;
}
