import { record } from '../record.ts';

/** The code with which the service explains an error, in capitals; '' when there is none. */
export function generationV2ErrorCode(error: unknown): string {
  const source = record(error);
  const places = [source, record(source?.payload), record(source?.detail), record(source?.data)];
  const code = places.map((place) => place?.error_code).find((value) => typeof value === 'string');
  return code?.toUpperCase() ?? '';
}
