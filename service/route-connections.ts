// Loaded into the program's Node side with `--import`: sends its connections to the stand-in of the service, under the
// service's real names. Nothing else leaves this machine. The program itself knows nothing of it.
import dns from 'node:dns';
import { syncBuiltinESMExports } from 'node:module';
import net from 'node:net';

/** Where each "host:port" is to be found instead. */
const routes: Record<string, string> = JSON.parse(process.env.PLRN_ROUTES ?? '{}');
const routedHosts = new Set(Object.keys(routes).map((route) => route.slice(0, route.lastIndexOf(':'))));
const isOnThisMachine = (host: string) => /^(127\.|localhost$|::1$)/.test(host);

/** Any public address does: the program accepts no other, and it is never connected to. */
const somewhere = { address: '8.8.8.8', family: 4 };

const { lookup } = dns;
dns.lookup = ((host: string, options: dns.LookupOptions, done: (...answer: unknown[]) => void) => {
  if (!routedHosts.has(host)) return lookup(host, options, done);
  if (typeof options === 'function') return process.nextTick(options, null, somewhere.address, somewhere.family);
  if (options.all) process.nextTick(done, null, [somewhere]);
  else process.nextTick(done, null, somewhere.address, somewhere.family);
}) as typeof dns.lookup;

const { lookup: lookupLater } = dns.promises;
dns.promises.lookup = (async (host: string, options: dns.LookupOptions = {}) => {
  if (!routedHosts.has(host)) return lookupLater(host, options);
  return options.all ? [somewhere] : somewhere;
}) as typeof dns.promises.lookup;

interface Connection {
  host?: string;
  port?: number | string;
  path?: string;
  lookup?: unknown;
}

const { connect } = net.Socket.prototype;
net.Socket.prototype.connect = function (this: net.Socket, ...args: unknown[]) {
  // Node's own modules pass their options in a list.
  const [options] = (Array.isArray(args[0]) ? args[0] : args) as [Connection | undefined];
  if (options?.host && !options.path && !isOnThisMachine(options.host)) {
    const [host = 'outside.invalid', port = options.port] = routes[`${options.host}:${options.port}`]?.split(':') ?? [];
    Object.assign(options, { host, port });
    delete options.lookup;
  }
  return connect.apply(this, args as Parameters<typeof connect>);
} as typeof connect;

/** Ports that a running program may hold, and which to listen on in their place. */
const ports: Record<string, number> = JSON.parse(process.env.PLRN_PORTS ?? '{}');
const { listen } = net.Server.prototype;
net.Server.prototype.listen = function (this: net.Server, port: unknown, ...rest: unknown[]) {
  return listen.apply(this, [ports[String(port)] ?? port, ...rest] as Parameters<typeof listen>);
} as typeof listen;

syncBuiltinESMExports();
