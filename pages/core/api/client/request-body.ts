import type { Fields } from '../../base/read-first.ts';
import { stripForbiddenRequestKeys } from '../../contracts/request-rules/forbidden-keys.ts';
import { withoutKeys } from '../../contracts/walk-request.ts';
import type { Body } from './send.ts';

/** What a page knows of the signed-in account. The service has its own knowledge of it. */
export const accountFields = [
  'actor_user_id',
  'billing_account_id',
  'balance',
  'charged',
  'charged_points',
  'permissions',
];

/** How the service reaches its suppliers. */
export const routingFields = ['provider', 'channel', 'upstream_key'];

/** The page's request without the named fields, and without forbidden keys at any depth. */
export function cleanBody(body: Body, removed: readonly string[] = accountFields): Fields {
  return stripForbiddenRequestKeys(withoutKeys({ ...body }, removed));
}
