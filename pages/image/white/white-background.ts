import { ombrix21ImageModelOption, ombrix25ImageModelOption } from '../../core/contracts/image-models/catalogue.ts';

/** Uploads, and separately submits, that are under way at once. */
export const whiteUploadConcurrency = 3;

export function whiteBackgroundPrompt(requirements: string): string {
  const wishes = requirements.trim();
  return `将参考商品制作成纯白背景商品图，主体完整居中，保留商品外形、材质、颜色和细节，不添加其他物品。${wishes && `补充要求：${wishes}`}`;
}

/** These models draw white backgrounds in one size only. */
export const hasFixedTier = (model: string): boolean =>
  model === ombrix21ImageModelOption.id || model === ombrix25ImageModelOption.id;
