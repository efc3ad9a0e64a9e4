import { isRecord } from '../../../base/read-first.ts';

const refusal = {
  allowed: false,
  error_code: 'OMNI_INVALID_PARAMETERS',
  task_id: null,
  charged: false,
  charged_points: 0,
  terminal: true,
  retryable: false,
};

/**
 * The service refused the parameters and charged nothing. Only this exact reply says so: after any other failure the
 * task has to be looked up, because it may exist.
 */
export function isOmniInvalidParametersRejection(error: unknown): boolean {
  if (!isRecord(error) || error.status !== 400 || !isRecord(error.payload)) return false;
  const { reason, ...rest } = error.payload;
  return (
    typeof reason === 'string' &&
    reason.trim() !== '' &&
    Object.keys(rest).length === Object.keys(refusal).length &&
    Object.entries(refusal).every(([key, value]) => rest[key] === value)
  );
}
