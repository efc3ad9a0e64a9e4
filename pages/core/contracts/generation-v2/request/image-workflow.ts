/*
 * Checks the task-dependent part of an image request and returns the keys it adds to the body. A
 * buyer_show request leaves for its own builder first. Any other task type is looked up in a table
 * of dedicated workflows, and a hit counts only in that workflow's own workspace; the rest is
 * treated as an ordinary workflow. Workflow keys that don't belong are refused before these two
 * paths part, so neither has to look for them.
 */
import type { Fields } from '../../../base/read-first.ts';
import { isPresent } from '../../record.ts';
import { refuseUnless } from '../../refuse-unless.ts';
import { buyerShow } from './buyer-show.ts';
import { ecommerceSet } from './ecommerce-set.ts';
import { checkTileRatios, imageMetadata, imageWorkflowKeys } from './fields.ts';
import { hotClone } from './hot-clone.ts';
import { skuImages } from './sku-images.ts';

interface DedicatedWorkflow {
  workspace: string;
  /**
   * The members of imageWorkflowKeys that this workflow may carry; the others are refused as
   * foreign.
   */
  ownKeys: readonly string[];
  /** The service's template or the set's items hold the words, so the request must not. */
  withoutPrompt: boolean;
  /**
   * When false, the output count isn't checked here but handed to build as it is.
   */
  oneImage: boolean;
  build(payload: Fields, outputCount: number): Fields;
}

const dedicatedWorkflows = new Map<string, DedicatedWorkflow>([
  [
    'sku_image',
    {
      workspace: 'image',
      ownKeys: [
        'sku_quantity',
        'template_id',
        'reference_mode',
        'product_image_ref',
        'reference_image_refs',
        'selling_points',
      ],
      withoutPrompt: true,
      oneImage: true,
      build: skuImages,
    },
  ],
  [
    'hot_clone_image',
    {
      workspace: 'poster',
      ownKeys: ['reference_roles', 'user_requirements'],
      withoutPrompt: false,
      oneImage: true,
      build: hotClone,
    },
  ],
  [
    'ecommerce_set',
    {
      workspace: 'multi_image',
      ownKeys: ['analysis_id', 'input_mode', 'assets', 'mode', 'items', 'format'],
      withoutPrompt: true,
      oneImage: false,
      build: ecommerceSet,
    },
  ],
]);

/** The keys that a request's workflow adds to its body, in the order in which they are sent. */
export function imageWorkflow(payload: Fields, outputCount: number): Fields {
  const task = payload.task_type ?? '';
  refuseUnless(typeof task === 'string', '图片任务类型格式不正确');
  if (payload.workspace === 'buyer_show' || task === 'buyer_show') return buyerShow(payload, outputCount);

  const candidate = dedicatedWorkflows.get(task);
  // A known task in the wrong workspace counts as not dedicated. For example, sku_image in the
  // poster workspace gives undefined here, and ordinaryWorkflow then refuses it because the task
  // is neither empty nor 'poster'.
  const dedicated = candidate?.workspace === payload.workspace ? candidate : undefined;
  // Without a dedicated workflow the optional chain yields undefined, so every workflow key is
  // foreign.
  const foreignKeys = imageWorkflowKeys.filter((key) => !dedicated?.ownKeys.includes(key));
  refuseUnless(!foreignKeys.some((key) => isPresent(payload, key)), '专用工作流字段不能用于其他图片业务');
  const params = imageMetadata(payload.params) ?? {};
  if (!dedicated) return ordinaryWorkflow(payload.workspace, task, params, outputCount);

  const mixed = isPresent(payload, 'image_refs') || isPresent(payload, 'urls') || Object.keys(params).length > 0;
  refuseUnless(!mixed, '专用工作流不能混用普通素材或内部参数');
  // An empty prompt counts as none, so a request may send '' even where the words come from
  // elsewhere.
  const prompted = isPresent(payload, 'prompt') && payload.prompt !== '';
  refuseUnless(!(dedicated.withoutPrompt && prompted), '该工作流提示词由服务端模板或套图items提供，不允许顶层prompt');
  refuseUnless(!dedicated.oneImage || outputCount === 1, '专用图片工作流每个请求只能生成一张图片');
  return dedicated.build(payload, outputCount);
}

function ordinaryWorkflow(workspace: unknown, task: string, params: Fields, outputCount: number): Fields {
  const isDetail = workspace === 'detail';
  const expectedTask = isDetail ? 'detail_collage' : workspace;
  // The image workspace has no ordinary workflow. Elsewhere the task may be empty or repeat the
  // workspace name, except in detail, which must say 'detail_collage'.
  const matches = workspace !== 'image' && (task === expectedTask || (task === '' && !isDetail));
  refuseUnless(matches, '图片工作区与任务类型不一致');
  if (workspace === 'multi_image') refuseUnless(outputCount <= 10, '普通多图每个请求最多十张图片');
  else refuseUnless(outputCount === 1, '此图片工作流每个请求只能生成一张图片');

  // An empty task type is left out of the body, not sent as ''.
  const taskType = task === '' ? {} : { task_type: task };
  if (isDetail || workspace === 'product_main') return { ...taskType, params: collageParams(params, isDetail) };
  refuseUnless(Object.keys(params).length === 0, '当前工作流不接受母图或高速参数');
  return taskType;
}

/** One picture of several tiles, in a layout that this program can cut apart. */
function collageParams(params: Fields, isDetail: boolean): Fields {
  const { slice_rows: rows, slice_cols: columns, display_output_count: shown } = params;
  refuseUnless([rows, columns, shown].every(Number.isInteger), '母图网格和显示张数必须为整数');
  // Joining gives one text to compare, such as '2,3,6' for two rows, three columns and six tiles.
  // The integer check has to come first, because the text '2' would join to the same result as the
  // number 2.
  const layout = [rows, columns, shown].join();
  const registered = isDetail ? layout === '2,3,6' || layout === '3,3,9' : layout === '2,2,4';
  // Only detail gets the flow by default; a product_main request must name it itself.
  const flow = params.client_result_flow ?? (isDetail ? 'collage_then_client_slice' : undefined);
  refuseUnless(registered && flow === 'collage_then_client_slice', '母图需要登记的网格与客户端切片流程');
  checkTileRatios(params, '母图切片比例');
  return { ...params, client_result_flow: flow };
}
