import { servedAddress } from '../served-address.ts';

interface ReadableSchemes {
  server: string;
  schemes: string[];
}

interface WorkerScope {
  importScripts?: (...addresses: (string | URL)[]) => void;
}

/** Lets `fetch` and, in workers, `importScripts` reach the schemes that pages may read: the browser refuses all of them. */
export function fetchLocalSchemes({ server, schemes }: ReadableSchemes): void {
  const isOurs = (address: string) => schemes.some((scheme) => address.startsWith(`${scheme}://`));

  const { fetch } = self;
  self.fetch = (target, options) => {
    const address = target instanceof Request ? target.url : String(target);
    if (!isOurs(address)) return fetch.call(self, target, options);
    const served = servedAddress(server, address);
    return fetch.call(self, target instanceof Request ? new Request(served, target) : served, options);
  };

  const worker = self as WorkerScope;
  const { importScripts } = worker;
  if (!importScripts) return;
  worker.importScripts = (...addresses) =>
    importScripts.apply(
      self,
      addresses.map(String).map((address) => (isOurs(address) ? scriptFrom(servedAddress(server, address)) : address)),
    );
}

/** The pages' policy refuses scripts of other servers, also of this one: it has to come as one of the page's own. */
function scriptFrom(address: string): string {
  const request = new XMLHttpRequest();
  request.open('GET', address, false);
  request.send();
  return URL.createObjectURL(new Blob([request.responseText], { type: 'text/javascript' }));
}
