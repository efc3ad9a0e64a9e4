// The browser refuses `fetch` and ranges of media for schemes of our own. Requests to these web addresses, which no name
// server ever resolves, are caught on their way and answered in their place.

/** `plrn-local://preview/x` becomes `https://plrn-local.invalid/preview/x`. */
export const toWebAddress = (address: string) => address.replace(/^(plrn-[a-z]+):\/\//, 'https://$1.invalid/');

export const toLocalAddress = (address: string) => address.replace(/^https:\/\/(plrn-[a-z]+)\.invalid\//, '$1://');
