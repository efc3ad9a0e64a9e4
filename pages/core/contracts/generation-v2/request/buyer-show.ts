/*
 * Checks the payload of a buyer show and builds the fields that this workflow adds to the request
 * body. The checks go from the workflow and its keys to the pictures and then to the tile layout.
 * The result is written last, with product ahead of buyer_reference whatever order they came in.
 */
import { type Fields, isRecord } from '../../../base/read-first.ts';
import { allowedKeys, isPresent } from '../../record.ts';
import { refuseUnless } from '../../refuse-unless.ts';
import { checkTileRatios, imageMetadata, imageWorkflowKeys } from './fields.ts';
import { workflowAsset } from './references.ts';

/**
 * The pictures arrive in reference_roles, so that key alone is taken out of the refused ones.
 */
const foreignKeys = ['image_refs', 'urls', ...imageWorkflowKeys.filter((key) => key !== 'reference_roles')];

/** One picture of two by two tiles, from the product and at most one buyer's picture. */
export function buyerShow(payload: Fields, outputCount: number): Fields {
  const dedicated = payload.workspace === 'buyer_show' && payload.task_type === 'buyer_show';
  refuseUnless(dedicated && outputCount === 1, '买家秀必须使用独立工作流并生成一张母图');
  refuseUnless(!foreignKeys.some((key) => isPresent(payload, key)), '买家秀只接受商品图和买家参考图角色');

  const roles = payload.reference_roles;
  refuseUnless(isRecord(roles), '请上传买家秀商品图');
  allowedKeys(roles, ['product', 'buyer_reference']);
  const { product, buyer_reference: reference } = roles;
  const oneProduct = Array.isArray(product) && product.length === 1;
  // An empty list passes and is sent as an empty list, while null is refused.
  const oneReference = reference === undefined || (Array.isArray(reference) && reference.length <= 1);
  refuseUnless(oneProduct && oneReference, '买家秀需要一张商品图及最多一张买家参考图');

  const params = imageMetadata(payload.params);
  // The comparison is strict: missing params fail here, and so does '2' as text.
  const fourTiles =
    params?.slice_rows === 2 &&
    params.slice_cols === 2 &&
    params.display_output_count === 4 &&
    params.client_result_flow === 'collage_then_client_slice';
  refuseUnless(fourTiles, '买家秀母图必须使用 2×2 四切');
  checkTileRatios(params, '买家秀切片比例');
  return {
    task_type: 'buyer_show',
    reference_roles: {
      product: product.map(workflowAsset),
      ...(reference && { buyer_reference: reference.map(workflowAsset) }),
    },
    params,
  };
}
