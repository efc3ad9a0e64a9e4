/*
 * Lists the open poses of the service's library and fetches the picture of one of them. The
 * listing reads two lists page by page, first that of the mannequin kind and then the general one,
 * and merges them by id. The import goes through the whole listing again before it downloads.
 * assertWanted is called before and after each wait, so that work nobody wants any more stops
 * there.
 */
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { desktopBridge } from '../../core/base/desktop.ts';
import { type Fields, isRecord } from '../../core/base/read-first.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { mannequinCondition, mostPoseBytes } from '../../pose/index.ts';
import { type AssertWanted, isPoseId, isUnknownKind } from './own-poses.ts';

/** A pose of the service's library. */
interface LibraryPose {
  templateId: string;
  effectPreviewUrl: string;
  name?: string;
  family?: string;
  thumbUrl?: string;
}

/**
 * With 50 poses a page, one list may hold 1000. If the twentieth page still names another, the
 * listing is refused and not cut short.
 */
const mostPages = 20;
const itemsPerPage = 50;

type PoseApi = Pick<ApiClient, 'listPoseTemplates'>;

/** The poses of the library that are open, each once. */
export async function listPoseLibraryTemplates(api: PoseApi, assertWanted: AssertWanted): Promise<LibraryPose[]> {
  const poses = new Map<string, LibraryPose>();
  // The mannequin list is read first, so its poses stand in front and win where the general list
  // has the same id.
  for (const kind of [mannequinCondition.conditionKind, undefined]) {
    for (const pose of await listKind(api, kind, assertWanted)) {
      if (!poses.has(pose.templateId)) poses.set(pose.templateId, pose);
    }
  }
  return [...poses.values()];
}

async function listKind(api: PoseApi, conditionKind: string | undefined, assertWanted: AssertWanted) {
  const seen = new Set<string>();
  const poses: LibraryPose[] = [];
  let cursor: string | undefined;
  for (let page = 0; page < mostPages; page += 1) {
    assertWanted();
    const reply = await api
      .listPoseTemplates({ limit: itemsPerPage, conditionKind, cursor })
      .catch((error: unknown) => {
        // Only the first page of the mannequin list may be missing. An error later on, or in the
        // general list, would leave a library with holes, so it is thrown.
        if (conditionKind && page === 0 && isUnknownKind(error)) return { items: [] };
        throw error;
      });
    assertWanted();
    const { items, nextCursor } = recordOrEmpty(reply);
    refuseUnless(Array.isArray(items) && items.length <= itemsPerPage, '姿势库列表无效');
    // Checked before the closed poses are dropped: one malformed entry refuses the list, even if
    // it is switched off.
    refuseUnless(items.every(isLibraryPose), '姿势库模板无效');
    // Only a plain false closes a pose. Without the field it counts as open.
    poses.push(...items.filter(({ enabled }: Fields) => enabled !== false));
    if ((nextCursor ?? '') === '') return poses;
    // A cursor that was seen before would lead round in a circle.
    const isNext = typeof nextCursor === 'string' && /^\d{1,10}$/.test(nextCursor) && !seen.has(nextCursor);
    refuseUnless(isNext, '姿势库分页异常');
    seen.add(nextCursor);
    cursor = nextCursor;
  }
  throw new Refusal('姿势库条目过多，请缩小筛选范围');
}

function isLibraryPose(item: unknown): item is Fields & LibraryPose {
  // What isn't a record is read as an empty one, and so fails both checks.
  const { templateId, effectPreviewUrl } = isRecord(item) ? item : {};
  return [templateId, effectPreviewUrl].every((text) => typeof text === 'string' && text !== '');
}

/** The picture of a pose. It is looked up first: it may have been withdrawn since it was chosen. */
export async function importPoseTemplate(api: PoseApi, templateId: string, assertWanted: AssertWanted): Promise<File> {
  refuseUnless(isPoseId(templateId), '姿势模板编号无效');
  const poses = await listPoseLibraryTemplates(api, assertWanted);
  const isListed = poses.some((pose) => pose.templateId === templateId);
  refuseUnless(isListed, '姿势模板已失效，请刷新姿势库');
  const download = desktopBridge()?.poseDownloadTemplate;
  if (!download) throw new Refusal('姿势模板导入尚未就绪');
  assertWanted();
  const bytes: unknown = await download({ templateId }).catch((cause: unknown) => {
    // Asked first, so whoever has moved on isn't shown the failure of a download.
    assertWanted();
    throw new Refusal('姿势模板图片暂时无法导入，请刷新姿势库后重试', { cause });
  });
  assertWanted();
  // The bridge's answer is typed as unknown, so both its kind and its size are checked before a
  // file is made of it.
  const isPicture = bytes instanceof Uint8Array && bytes.length >= 12 && bytes.length <= mostPoseBytes;
  refuseUnless(isPicture, '姿势模板图片无效');
  return new File([new Uint8Array(bytes)], `${templateId}.webp`, { type: 'image/webp' });
}
