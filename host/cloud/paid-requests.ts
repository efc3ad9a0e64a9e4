/**
 * Requests that cost points and have their record in the page's storage, or that belong to one that does. A new route that
 * charges belongs here: what isn't listed may leave before its record is on the disk.
 */
const paidPaths = [
  /\/client\/generation-v2\/submit$/,
  /\/client\/generation\/(?:[^/]+\/)?submit$/,
  /\/client\/ecommerce-set\/(?:analyze|generate)$/,
  /\/client\/digital-human\/(?:tts\/)?tasks$/,
  /\/client\/video\/(?:[^/]+\/)?submit$/,
  /\/client\/canvas\/.+\/run$/,
  /\/client\/pose\/(?:generate|mannequin\/confirm|depth\/confirm)$/,
  /\/api\/watermark\/hidden\/query$/,
  // A step of the agent on this computer, which must not be done twice either.
  /\/client\/agent\/runs\/[^/]+\/claim$/,
];

export const isPaidRequest = (method: string, address: URL): boolean =>
  method.toUpperCase() === 'POST' && paidPaths.some((path) => path.test(address.pathname));
