const longestAddress = 4096;
const bucket = /^[a-z0-9][a-z0-9-]{1,61}[a-z0-9]$/;

/**
 * An address that the service signed for one version of one object, as it is to be asked for. Undefined when it leads
 * anywhere else than to a bucket of the storage and an object whose path matches.
 */
export function storedObjectAddress(address: unknown, storageDomain: string, path: RegExp): URL | undefined {
  if (typeof address !== 'string' || address.length > longestAddress || !URL.canParse(address)) return undefined;
  const url = new URL(address);
  if (url.protocol !== 'https:' || url.port || url.username || url.password || url.hash) return undefined;
  const domain = `.${storageDomain}`;
  if (!url.hostname.endsWith(domain) || !bucket.test(url.hostname.slice(0, -domain.length))) return undefined;
  // Only slashes are decoded, and once: any other escape stays and fits no path.
  if (!path.test(url.pathname.replace(/%2f/gi, '/'))) return undefined;
  const versions = url.searchParams.getAll('versionId');
  return versions.length === 1 && versions[0] ? url : undefined;
}
