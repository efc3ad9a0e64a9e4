const privateIpv4 =
  /^(?:10|127|100\.(?:6[4-9]|[7-9]\d|1[01]\d|12[0-7])|169\.254|172\.(?:1[6-9]|2\d|3[01])|192\.(?:0|168)|198\.1[89]|198\.51\.100|203\.0\.113)\./;

/** Whether a host, as the URL parser writes it, can be reached from the internet. No name is looked up. */
export function isPublicHostName(hostName: string): boolean {
  const host = hostName.toLowerCase().replace(/\.$/, '');
  if (host.startsWith('[')) return /^\[[23][0-9a-f]{3}:/.test(host) && !host.startsWith('[2001:db8:');
  if (!host.includes('.') || /(?:^|\.)(?:localhost|local|internal)$/.test(host)) return false;
  if (!/^\d+(?:\.\d+){3}$/.test(host)) return true;
  const first = Number.parseInt(host, 10);
  return first > 0 && first < 224 && !privateIpv4.test(host);
}
