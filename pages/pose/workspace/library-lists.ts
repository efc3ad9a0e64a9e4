import { newestOnly } from '../../core/base/newest-only.ts';
import type { PoseTemplate, ReadyPose, UploadedReference } from '../assets/pose-condition.ts';
import {
  listMannequinAssets,
  listMannequinTemplates,
  loadReadyPoseAssets,
  loadUploadedReferences,
  mergeListByKey,
} from '../assets/pose-lists.ts';
import { readAllPages } from '../assets/read-all-pages.ts';
import type { Paging } from './paging.ts';
import type { PoseBase } from './pose-base.ts';

const templateId = (template: PoseTemplate) => template.templateId;
const receiptId = (pose: ReadyPose) => pose.receiptId;
const referenceAssetId = (picture: UploadedReference) => picture.referenceAssetId;

/** Cards keep their places. What the first page has more than is known is new, and stands first. */
function withPage<Item>(known: readonly Item[], page: readonly Item[], keyOf: (item: Item) => string, cursor: string) {
  const merged = mergeListByKey(known, page, keyOf);
  return cursor ? merged : [...merged.slice(known.length), ...merged.slice(0, known.length)];
}

/** The poses of the service and the seller's own, as the service lists them. */
export function createLibraryLists(base: PoseBase, paging: Paging) {
  const { apiClient, view, isShown } = base;
  const beginLoad = newestOnly();
  const hasLibrary = () => view.getState().mode !== 'text';

  const readTemplates = (isCurrent: () => boolean) =>
    readAllPages({
      isCurrent,
      readPage: (cursor) => listMannequinTemplates(apiClient, { limit: 50, cursor }),
      keyOf: templateId,
      invalid: '姿势模板列表回执无效',
      repeated: '姿势模板分页重复，请重试',
    });

  /** One page of the seller's own. What is known stays: poses that are chosen may lie on a later page. */
  const readReady = (isCurrent: () => boolean, cursor = '') =>
    loadReadyPoseAssets({
      list: () => listMannequinAssets(apiClient, cursor),
      isCurrent,
      onReady: (items) =>
        view.setState(({ readyPoses }) => ({ readyPoses: withPage(readyPoses, items, receiptId, cursor) })),
      onCursor: (readyCursor) => view.setState({ readyCursor }),
    });
  const readUploaded = (isCurrent: () => boolean, cursor = '') =>
    loadUploadedReferences({
      list: () => apiClient.listPoseUploadedReferences(cursor),
      isCurrent,
      onUploaded: (items) =>
        view.setState(({ uploadedReferences }) => ({
          uploadedReferences: withPage(uploadedReferences, items, referenceAssetId, cursor),
        })),
      onCursor: (uploadedCursor) => view.setState({ uploadedCursor }),
    });

  return {
    hasLibrary,
    readTemplates,
    readReady,
    readUploaded,

    /** Brings the lists up to date while the dialog is closed. What is known stays until then. */
    async loadLists(): Promise<void> {
      const isNewest = beginLoad();
      const { isSameMode } = base.remember();
      const isCurrent = () => isNewest() && isShown() && isSameMode() && !view.getState().libraryOpen;
      paging.release();
      if (!hasLibrary()) return;
      await Promise.allSettled([
        readTemplates(isCurrent).then((templates) => {
          if (templates && isCurrent()) view.setState({ templates, templatesCursor: '' });
        }),
        readReady(isCurrent),
        readUploaded(isCurrent),
      ]);
    },
  };
}

export type LibraryLists = ReturnType<typeof createLibraryLists>;
