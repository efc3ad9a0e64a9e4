import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';

/** Records of earlier versions have other words, too. */
export type StoredChanges = Omit<Partial<StoredGenerationTask>, 'status'> & { status?: string };

/** A task of the image page, in its list. */
export const storedTask = (changes: StoredChanges = {}) =>
  ({
    id: 'r',
    businessMode: 'domestic',
    workspace: '图片生成',
    page: 'multi_image',
    title: '图片生成',
    outputCount: '1',
    outputDir: 'D:\\out',
    ...changes,
  }) as StoredGenerationTask;
