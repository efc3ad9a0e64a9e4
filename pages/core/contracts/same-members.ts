/** Whether a list holds exactly the expected members, in any order. The expected ones are all different. */
export function sameMembers(
  actual: unknown,
  expected: readonly unknown[],
  same: (actual: unknown, expected: unknown) => boolean = (one, other) => one === other,
): boolean {
  return (
    Array.isArray(actual) &&
    actual.length === expected.length &&
    // Mostly the order is the same too, and then one look per member is enough.
    expected.every((member, place) => same(actual[place], member) || actual.some((entry) => same(entry, member)))
  );
}
