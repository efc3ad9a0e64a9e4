import type { Fields } from '../../base/read-first.ts';

/** One request of the older route, ready to be sent. */
export interface LegacySubmission {
  /** Below /client/generation/. */
  route: 'submit' | 'white-bg/submit' | 'detail/submit' | 'product-main-fast/submit';
  /** What is undefined isn't sent. */
  body: Fields;
  /** The reply is read with its envelope, which says whether the request was allowed. */
  wholeReply?: boolean;
}
