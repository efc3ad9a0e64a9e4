const loggedPaths = [
  '/client/generation/',
  '/client/upload/',
  '/api/watermark/hidden/query',
  '/client/tickets',
  '/account/login',
];

/** Whether a reply is logged: every refusal, and all of what support asks about. */
export const shouldDebugApi = (address: URL, status: number): boolean =>
  status >= 400 || loggedPaths.some((path) => address.pathname.includes(path));

/** The address of a failed request without its host and without the values of its query, which may sign or name someone. */
export function addressForLog(address: unknown): string {
  if (typeof address !== 'string') return '<invalid>';
  if (!URL.canParse(address)) {
    return address.replace(/^[a-z][a-z0-9+.-]*:\/\/[^/?#]*/i, '<host>').replace(/\?.*$/s, '?<redacted>');
  }
  const { pathname, searchParams } = new URL(address);
  const names = [...searchParams.keys()].map((name) => `${encodeURIComponent(name)}=<redacted>`);
  return `<host>${pathname}${names.length ? `?${names.join('&')}` : ''}`;
}
