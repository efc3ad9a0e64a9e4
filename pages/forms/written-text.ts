/** What the service has written while the seller typed stands below his text. */
export function withWritten(typed: string, written: string): string {
  if (!written) return typed;
  return typed.trim() ? `${typed}\n${written}` : written;
}
