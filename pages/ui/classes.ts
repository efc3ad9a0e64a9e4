/** Joins class names, leaving out the missing ones. */
export function classes(...names: (string | undefined)[]): string {
  return names.filter(Boolean).join(' ');
}
