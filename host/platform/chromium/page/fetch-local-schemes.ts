import { toWebAddress } from '../reserved-addresses.ts';

interface WorkerScope {
  importScripts?: (...addresses: (string | URL)[]) => void;
}

/** Lets `fetch` and, in workers, `importScripts` reach the local schemes that pages may read. */
export function fetchLocalSchemes(schemes: string[]): void {
  const reachable = (address: string) =>
    schemes.some((scheme) => address.startsWith(`${scheme}://`)) ? toWebAddress(address) : address;

  const { fetch } = self;
  self.fetch = (target, options) => {
    const address = target instanceof Request ? target.url : String(target);
    const web = reachable(address);
    if (web === address) return fetch.call(self, target, options);
    return fetch.call(self, target instanceof Request ? new Request(web, target) : web, options);
  };

  const worker = self as WorkerScope;
  const { importScripts } = worker;
  if (importScripts) {
    worker.importScripts = (...addresses) => importScripts.apply(self, addresses.map(String).map(reachable));
  }
}
