import type { SetMode } from './set-choices.ts';

/** What each image of a set shows, for sets of 4, 6, 9 and 12. */
const typesByMode: Readonly<Record<SetMode, readonly (readonly string[])[]>> = {
  detail_page_set: [
    ['首图 / 主视觉', '卖点图 / 功效', '细节图 / 材质', '收尾图 / CTA'],
    ['首图 / 主视觉', '卖点图 / 功效', '成分图 / 配料', '细节图 / 材质', '场景图 / 使用', '收尾图 / CTA'],
    [
      '首图 / 主视觉',
      '卖点图 / 功效',
      '场景图 / 使用',
      '成分图 / 配料',
      '细节图 / 材质',
      '结构图 / 功能',
      '对比图 / 痛点',
      '包装图 / 到手',
      '收尾图 / CTA',
    ],
    [
      '首图 / 主视觉',
      '卖点图 / 功效',
      '成分图 / 配料',
      '场景图 / 使用',
      '细节图 / 材质',
      '结构图 / 功能',
      '对比图 / 痛点',
      '场景图 / 使用',
      '卖点图 / 功效',
      '包装图 / 到手',
      '细节图 / 材质',
      '收尾图 / CTA',
    ],
  ],
  main_image_set: [
    ['标准主图', '场景主图', '卖点主图', '细节主图'],
    ['标准主图', '场景主图', '卖点主图', '白底主图', 'SKU / 套装主图', '质感细节主图'],
    [
      '标准主图',
      '白底主图',
      '场景主图',
      '卖点主图',
      '人群痛点主图',
      '细节主图',
      '材质主图',
      '套装 / SKU 主图',
      '转化主图',
    ],
    [
      '标准主图',
      '白底主图',
      '场景主图',
      '卖点主图',
      '人群痛点主图',
      '细节主图',
      '材质主图',
      '套装 / SKU 主图',
      '转化主图',
      '多角度主图',
      '使用前后 / 对比主图',
      '品牌质感主图',
    ],
  ],
};

/** A set of another size takes its types evenly from the next larger one. */
export function setImageTypes(mode: SetMode, count: number): string[] {
  const types = typesByMode[mode].find(({ length }) => length >= count) ?? [];
  const step = count > 1 ? (types.length - 1) / (count - 1) : 0;
  return Array.from({ length: count }, (_, place) => types[nearestOrEven(place * step)] ?? '');
}

function nearestOrEven(place: number): number {
  const below = Math.floor(place);
  const rest = place - below;
  return rest > 0.5 || (rest === 0.5 && below % 2 === 1) ? below + 1 : below;
}

/** One image of the set as the table of prompts has it. Its ratio is that of the page. */
export interface SetPromptItem {
  /** 1 to 12. */
  index: number;
  image_type: string;
  /** Tokens of photos. */
  references: string[];
  prompt: string;
  negative_prompt: string;
}

/** The rows of a set whose prompts are written by hand, or come from elsewhere by their place. */
export function setPromptItems(
  { mode, count }: { mode: SetMode; count: number },
  prompts: readonly string[] = [],
): SetPromptItem[] {
  return setImageTypes(mode, count).map((type, place) => ({
    index: place + 1,
    image_type: type,
    references: [],
    prompt: prompts[place] ?? '',
    negative_prompt: '',
  }));
}
