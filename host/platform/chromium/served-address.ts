/** Where the page's server has what an address of our own schemes names: `plrn-local://preview/x` is in `plrn-local/`. */
export const servedAddress = (server: string, address: string) => server + address.replace('://', '/');
