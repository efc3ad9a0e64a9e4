import http from 'node:http';
import net, { type AddressInfo, type LookupFunction } from 'node:net';
import type { Lookup } from './resolve-public-url.ts';

export const publicAddress = '93.184.216.34';
/** As a VPN program gives them to every name. */
export const vpnAddress = '198.18.0.7';

/** Where sockets of this process were led to, in order. */
export const connections: string[] = [];

/**
 * The downloader reaches public addresses only, and nothing can switch that off. So the tests let it resolve names to a
 * public address, and their sockets lead connections for that address to this machine.
 */
const connect = net.Socket.prototype.connect as (...args: unknown[]) => net.Socket;
net.Socket.prototype.connect = function (this: net.Socket, ...args: unknown[]) {
  const [options] = Array.isArray(args[0]) ? args[0] : args;
  const lookup: LookupFunction | undefined = options?.lookup;
  if (!lookup || net.isIP(options.host)) connections.push(options.host);
  else {
    options.lookup = ((name, wanted, answer) =>
      lookup(name, wanted, (error, address, family) => {
        connections.push(String(address));
        answer(error, [publicAddress, vpnAddress].includes(String(address)) ? '127.0.0.1' : address, family);
      })) satisfies LookupFunction;
  }
  return connect.apply(this, args);
} as typeof net.Socket.prototype.connect;

/** A server that the downloader takes for a public one. */
export async function startPublicServer(answer: http.RequestListener) {
  const server = http.createServer(answer).listen(0, '127.0.0.1');
  await new Promise((listening) => server.once('listening', listening));
  const { port } = server.address() as AddressInfo;
  const lookup: Lookup = async () => [{ address: publicAddress, family: 4 }];
  return {
    lookup,
    address: (path: string, host = 'media.example') => `http://${host}:${port}${path}`,
    close: () => server.close(),
  };
}
