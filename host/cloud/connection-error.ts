import { fieldsOf } from '../bridge/read-arguments.ts';

/** The client itself says only that it failed. Its cause knows why, or holds one error for each address it tried. */
function causesOf(error: unknown): readonly unknown[] {
  const cause = fieldsOf(error).cause ?? error;
  return cause instanceof AggregateError ? cause.errors : [cause];
}

export const connectionError = (error: unknown): unknown => causesOf(error)[0];

/** No connection came about, so not a byte of the request has left. One that breaks later proves nothing. */
export function hasNeverLeft(error: unknown): boolean {
  const causes = causesOf(error).map(fieldsOf);
  const isUnconnected = ({ syscall, code }: Record<string, unknown>) =>
    syscall === 'connect' || syscall === 'getaddrinfo' || code === 'UND_ERR_CONNECT_TIMEOUT';
  return causes.length > 0 && causes.every(isUnconnected);
}
