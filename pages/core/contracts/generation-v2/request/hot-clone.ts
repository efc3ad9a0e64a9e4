/*
 * Checks the payload of a clone and builds the fields that this workflow adds to the request body:
 * one picture in each of two roles, and the wishes if there are any.
 */
import { type Fields, isRecord } from '../../../base/read-first.ts';
import { isPresent } from '../../record.ts';
import { refuseUnless } from '../../refuse-unless.ts';
import { sameMembers } from '../../same-members.ts';
import { workflowText } from './fields.ts';
import { workflowAsset } from './references.ts';

/** The seller's own product in the manner of a picture that sells well. */
export function hotClone(payload: Fields): Fields {
  const roles = payload.reference_roles;
  // The order of the two roles does not matter, but a third one is refused even when its list is
  // empty.
  const twoRoles = isRecord(roles) && sameMembers(Object.keys(roles), ['own_product', 'hot_reference']);
  refuseUnless(twoRoles, '复刻需要自有商品和爆款参考两个角色');
  const { own_product: ownProduct, hot_reference: hotReference } = roles;
  refuseUnless(isSingle(ownProduct) && isSingle(hotReference), '每个复刻角色恰好需要一张素材');
  // When the key is absent this is false, and spreading false adds nothing; null is sent as an
  // empty text.
  const requirements = isPresent(payload, 'user_requirements') && {
    user_requirements: workflowText(payload.user_requirements, '复刻要求', false),
  };
  return {
    task_type: 'hot_clone_image',
    reference_roles: {
      own_product: ownProduct.map(workflowAsset),
      hot_reference: hotReference.map(workflowAsset),
    },
    ...requirements,
  };
}

function isSingle(value: unknown): value is [unknown] {
  return Array.isArray(value) && value.length === 1;
}
