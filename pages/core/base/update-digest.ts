/** The announced SHA-256 of an update in lower case; '' for anything but a whole one. */
export function updateSha256({ sha256 }: { sha256?: unknown }): string {
  const digest = String(sha256 ?? '')
    .trim()
    .toLowerCase();
  return /^[0-9a-f]{64}$/.test(digest) ? digest : '';
}

export const withUpdateSha256 = <Version extends object>(version: Version): Version & { sha256: string } => ({
  ...version,
  sha256: updateSha256(version),
});
