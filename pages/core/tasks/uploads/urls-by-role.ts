interface RoleFiles<Role extends string> {
  role: Role;
  files: readonly unknown[];
}

/** The addresses of files that were uploaded together, in the order of their groups. */
export function uploadedUrlsByRole<Role extends string>(
  groups: readonly RoleFiles<Role>[],
  addresses: readonly string[],
): Partial<Record<Role, string[]>> {
  const urls: Partial<Record<Role, string[]>> = {};
  let start = 0;
  for (const { role, files } of groups) {
    urls[role] = [...(urls[role] ?? []), ...addresses.slice(start, start + files.length)];
    start += files.length;
  }
  return urls;
}

export function firstNonEmptyUrlGroup(...lists: readonly unknown[]): string[] {
  return lists.find((list): list is string[] => Array.isArray(list) && list.length > 0) ?? [];
}
