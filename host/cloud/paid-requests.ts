/** Requests that cost points and have their record in the page's storage. */
const paidPaths = [
  /\/client\/generation-v2\/submit$/,
  /\/client\/generation\/(?:[^/]+\/)?submit$/,
  /\/client\/ecommerce-set\/generate$/,
  /\/client\/digital-human\/(?:tts\/)?tasks$/,
  /\/client\/video\/(?:[^/]+\/)?submit$/,
  /\/client\/canvas\/.+\/run$/,
  /\/client\/pose\/generate$/,
  /\/api\/watermark\/hidden\/query$/,
];

export const isPaidRequest = (method: string, address: URL): boolean =>
  method.toUpperCase() === 'POST' && paidPaths.some((path) => path.test(address.pathname));
