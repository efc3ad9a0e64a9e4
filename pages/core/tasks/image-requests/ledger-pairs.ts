import { Refusal } from '../../base/refusal.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';

/** A page and its workspace on the wire: together they name a ledger of paid requests. */
export interface PendingWorkflow {
  page: string;
  workspace: string;
}

/** Every ledger there is, and the workflows of the service's capability document whose requests it may hold. */
const ledgers: readonly (readonly [page: string, workspace: string, ...capabilityWorkflows: string[]])[] = [
  ['buyer_show', 'buyer_show', 'buyer_show'],
  ['buyer_show_batch', 'buyer_show', 'buyer_show'],
  ['canvas', 'poster', 'poster'],
  ['multi_image', 'poster', 'poster'],
  ['white', 'white_bg', 'white_bg'],
  ['sku_image', 'image', 'sku_image'],
  ['outfit_batch', 'poster', 'hot_clone_image', 'poster'],
  ['pose_generation', 'poster', 'poster'],
  ['poster', 'poster', 'poster'],
  ['detail', 'detail', 'detail'],
  ['batch', 'product_main', 'product_main'],
  ['batch', 'detail', 'detail'],
  ['hot_clone', 'poster', 'hot_clone_image'],
  ['ecommerce_set_designer', 'multi_image', 'ecommerce_set'],
  ['ecommerce_set_designer', 'poster', 'poster'],
  ['product_package', 'product_main', 'product_main'],
  ['product_package', 'white_bg', 'white_bg'],
  ['product_package', 'detail', 'detail'],
  ['product_package', 'image', 'sku_image'],
];

/** The key of these was fixed while a page had one workspace. */
const keyedByPageAlone = ['multi_image', 'white', 'sku_image'];

export const defaultPendingWorkflow: PendingWorkflow = { page: 'multi_image', workspace: 'poster' };

const workflowsOf = ({ page, workspace }: PendingWorkflow): readonly string[] =>
  ledgers.find(([ledgerPage, ledgerWorkspace]) => ledgerPage === page && ledgerWorkspace === workspace)?.slice(2) ?? [];

export function assertLedgerPair(pair: PendingWorkflow): void {
  if (workflowsOf(pair).length === 0) throw new Refusal('未登记的图片恢复工作流，不能跨页面读写原请求');
}

export function ledgerKeyPart(pair: PendingWorkflow): string {
  return keyedByPageAlone.includes(pair.page) ? pair.page : `${pair.page}:${pair.workspace}`;
}

export function hasCapabilityWorkflow(pair: PendingWorkflow, workflowId: string): boolean {
  return workflowsOf(pair).includes(workflowId);
}

/** The ledger that may hold a stored task; nothing for work that has none. */
export function pendingWorkflowOfTask(task: StoredGenerationTask): PendingWorkflow | undefined {
  const { submitMethod, payload } = task.regenerateRequest ?? {};
  const isImageRequest =
    task.generationRoute === 'v2' &&
    task.selectedClientModel === 'image_gpt_2_5' &&
    submitMethod === 'generation-v2' &&
    payload?.model === 'image_gpt_2_5';
  if (!isImageRequest) return undefined;
  const pair = { page: String(task.page), workspace: String(payload.workspace) };
  return workflowsOf(pair).length > 0 ? pair : undefined;
}
