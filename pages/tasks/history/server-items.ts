import { type BusinessMode, normalizeHistoryBusinessMode } from '../../core/base/business-mode.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { recordText } from '../../core/base/reply-readers.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { displayWorkspaceLabel } from '../../forms/templates/workspace-labels.ts';
import { pageNameOf } from '../page-names.ts';

/** Reading the service's own list of the account's tasks, whose fields come under several names. */

const ecommerceSet = '商品套图';

export function serverHistoryWorkspaceLabel(item: Fields, workspace: string, businessMode: BusinessMode): string {
  const isSet = [item.task_type, item.taskType, item.page].some(
    (name) => name === 'ecommerce_set' || name === 'ecommerce_set_designer',
  );
  return isSet ? ecommerceSet : workspaceLabel(workspace, businessMode);
}

export function localHistoryWorkspaceLabel({ page, workspace, businessMode }: StoredGenerationTask): string {
  return page === 'ecommerce_set_designer' ? ecommerceSet : workspaceLabel(workspace, businessMode);
}

const workspaceLabel = (workspace: string, businessMode: BusinessMode) =>
  pageNameOf(workspace) ?? displayWorkspaceLabel(workspace, businessMode);

/** '' when the item doesn't say. */
export const serverItemMode = (item: Fields): string =>
  normalizeHistoryBusinessMode(recordText(item, ['business_mode', 'businessMode']));

export const isVideoWorkspace = (workspace: string): boolean => /video|视频/i.test(workspace);

/** '' when the item names no charge. Only for videos `points` is one. */
export function serverChargedPoints(item: Fields, isVideo: boolean): string {
  return recordText(item, ['charged_points', 'chargedPoints', ...(isVideo ? ['points'] : [])]);
}

const pageWords: readonly (readonly [words: RegExp, page: string])[] = [
  [/^canvas$/i, 'canvas'],
  [/^digital_human$/i, 'digital_human'],
  [/pose|换姿/i, 'pose_studio'],
  [/detail|详情/i, 'detail'],
  [/white|白底/i, 'white'],
  [/video|视频/i, 'video'],
  [/multi|多图/i, 'multi_image'],
  [/sku|^image$/i, 'sku_image'],
  [/buyer|买家秀/i, 'buyer_show'],
  [/clone|复刻|爆款/i, 'hot_clone'],
  [/poster|单图/i, 'poster'],
  [/batch|批量/i, 'batch'],
  [/product|主图|四图/i, 'product'],
];

/**
 * The page that makes what the workspace text speaks of. The first rule wins. What none of them knows is a picture and no
 * sheet, which would be cut.
 */
export function historyPageFromWorkspace(workspace: string): string {
  return pageWords.find(([words]) => words.test(workspace))?.[1] ?? 'poster';
}
