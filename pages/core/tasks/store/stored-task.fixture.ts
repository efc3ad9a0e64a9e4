import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';

/** A task of the image page, in its list. */
export const storedTask = (changes: Partial<StoredGenerationTask> = {}): StoredGenerationTask => ({
  id: 'r',
  businessMode: 'domestic',
  workspace: '图片生成',
  page: 'multi_image',
  title: '图片生成',
  outputCount: '1',
  outputDir: 'D:\\out',
  ...changes,
});
