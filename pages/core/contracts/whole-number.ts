/**
 * Accepts safe integers from minimum to maximum, both included; numeric text and NaN fail.
 */
export function isWholeNumber(value: unknown, minimum: number, maximum: number): value is number {
  return typeof value === 'number' && Number.isSafeInteger(value) && value >= minimum && value <= maximum;
}
