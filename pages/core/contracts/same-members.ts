/** Whether a list holds exactly the expected members, in any order. The expected ones are all different. */
export function sameMembers(
  actual: unknown,
  expected: readonly unknown[],
  same: (actual: unknown, expected: unknown) => boolean = (one, other) => one === other,
): boolean {
  return (
    Array.isArray(actual) &&
    actual.length === expected.length &&
    expected.every((member) => actual.some((candidate) => same(candidate, member)))
  );
}
