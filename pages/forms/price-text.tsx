import { Points } from '../ui/index.ts';

/** What a page or the service says of a price: with the coin where it names an amount. */
export const PriceText = ({ children }: { children: string }) =>
  /\d\s*点/.test(children) ? <Points>{children}</Points> : children;
