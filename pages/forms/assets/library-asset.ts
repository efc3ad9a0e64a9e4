import type { LocalAssetItem, LocalAssetKind } from '../../../bridge/assets.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { staysOnOneCard } from '../../core/contracts/image-models/catalogue.ts';
import { makesFilms } from '../../core/tasks/page-facts.ts';
import { isPartOf } from '../../core/tasks/store/summed-up.ts';
import { loadGenerationTasks } from '../../core/tasks/store/task-store.ts';

type OnlyOfLibraryFiles = 'filePath' | 'thumbnailPath' | 'hash' | 'lastUsedAt';

/** A file of the local asset library, or a result of a stored task, which has no `filePath`. */
export interface LibraryAsset
  extends Omit<LocalAssetItem, OnlyOfLibraryFiles>,
    Partial<Pick<LocalAssetItem, OnlyOfLibraryFiles>> {
  url: string;
  taskId: string;
  width?: number;
  height?: number;
  durationSeconds?: number;
}

/** The index of the library may have been written by an older version, so some fields can be missing. */
export function localAssetFromBridge(entry: LocalAssetItem): LibraryAsset {
  const previewUrl = entry.previewUrl || entry.thumbnailUrl || '';
  const metadata = recordOrEmpty(entry.metadata);
  return {
    ...entry,
    originalFileName: entry.originalFileName || entry.name,
    url: previewUrl,
    previewUrl,
    thumbnailUrl: entry.thumbnailUrl || previewUrl,
    mimeType: entry.mimeType || 'application/octet-stream',
    size: Number(entry.size) || 0,
    taskId: typeof metadata.taskId === 'string' ? metadata.taskId : '',
    tags: Array.isArray(entry.tags) ? entry.tags : [],
    favorite: entry.favorite === true,
    usageCount: Number(entry.usageCount) || 0,
    metadata,
  };
}

/**
 * On 图片生成 each picture of an order gets a record of its own as soon as it was tried to save them. It has the id of that
 * from the start: what the seller has ticked stays ticked meanwhile.
 */
function idOfResult(task: StoredGenerationTask, index: number): string {
  const { id, page, resultIndex, generationRoute, selectedClientModel, resultImages = [] } = task;
  const isOrder = page === 'multi_image' && resultIndex === undefined && generationRoute !== 'v2';
  const getsRecords = isOrder && resultImages.length > 1 && !staysOnOneCard(selectedClientModel);
  return getsRecords ? `${id}-${index + 1}-0` : `${id}-${index}`;
}

function assetsFromTaskResults(task: StoredGenerationTask): LibraryAsset[] {
  const { id, page, workspace } = task;
  const time = task.updatedAt || task.createdAt || '';
  return (task.resultImages ?? []).map((url, index) => {
    const name = `${task.title || workspace || '生成资产'}-${index + 1}`;
    return {
      id: idOfResult(task, index),
      type: 'generated_result',
      name,
      originalFileName: name,
      // The address of a saved film doesn't say that it is one.
      kind: makesFilms(task) ? 'video' : assetKindFromUrl(url),
      source: 'generated',
      url,
      previewUrl: url,
      thumbnailUrl: url,
      mimeType: '',
      size: 0,
      createdAt: time,
      updatedAt: time,
      taskId: task.taskId || id,
      tags: [page ?? '', workspace].filter(Boolean),
      favorite: false,
      usageCount: 0,
      metadata: { sourcePage: page, workspace },
    };
  });
}

/**
 * Results of the account's stored tasks, in the order of the store. What only sums up others comes last: its pictures are
 * theirs, and change their places in it while more are made.
 */
export function generatedAssetsFromTasks(tasks = loadGenerationTasks()): LibraryAsset[] {
  const wholes = new Set(tasks.filter(({ id }) => tasks.some((task) => isPartOf(id, task))));
  return [...tasks.filter((task) => !wholes.has(task)), ...wholes].flatMap(assetsFromTaskResults);
}

function assetKindFromUrl(address: string): LocalAssetKind {
  const text = address.toLowerCase();
  if (/\.(?:mp4|webm|mov|m4v)(?:\?|$)/.test(text) || text.startsWith('blob:video')) return 'video';
  if (/\.(?:mp3|wav|aac|m4a)(?:\?|$)/.test(text)) return 'audio';
  return /\.(?:pdf|docx?|xlsx|txt)(?:\?|$)/.test(text) ? 'document' : 'image';
}
