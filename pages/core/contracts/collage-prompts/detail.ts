import { scalarText } from '../../base/reply-readers.ts';
import { describesDetailCollage } from '../collage-marker.ts';
import { stripMarketLanguageLine } from '../request-rules/parameters.ts';

interface DetailCollageInputs {
  productHint?: string;
  detailCount: 6 | 9;
  /** The ratio of one tile. */
  outputRatio?: string;
  manualPrompts?: readonly string[];
  /** Detail pages are the same for every market. */
  businessMode?: string;
}

/** The order for one image with 6 or 9 detail pages in three columns, which the client cuts apart. */
export function detailCollagePrompt(inputs: DetailCollageInputs): string {
  const product = scalarText(inputs.productHint) || '商品';
  const ratio = scalarText(inputs.outputRatio) || '3:4';
  const rows = inputs.detailCount === 9 ? 3 : 2;
  const manualPrompts = (inputs.manualPrompts ?? []).map(scalarText).filter(Boolean);
  return [
    '请根据上传的商品图生成一张详情页母图，只能生成一张拼版母图，不要生成单张详情页、单张海报或一张连续长图。',
    `商品名称 / 类型：${product}。`,
    `母图必须包含 ${inputs.detailCount} 张独立详情页方案，固定布局为 3 列 x ${rows} 行。`,
    `每一格都是一张完整独立的详情页画面，单格比例 ${ratio}，所有格子大小完全一致。`,
    '九个格子必须按固定网格排布，左到右、上到下整齐排列；各格内容边界清楚，不要融合成一张单图、不要只生成一个大场景。',
    '整张母图无外边距、无内间隙、无装饰边框，方便客户端按固定网格裁切。',
    '画面内禁止出现任何无意义乱码、水印、二维码、联系方式或平台 UI；如需表达卖点，用干净的详情页视觉元素，不要生成大段不可读文字。',
    '每张详情页突出不同卖点，例如首屏卖点、核心功能、材质细节、使用场景、对比优势、售后保障。',
    ...(manualPrompts.length > 0 ? [`用户补充要求：\n${manualPrompts.join('\n\n')}`] : []),
  ].join('\n');
}

const singlePageRules = ['不要返回单张详情页', '不要生成单张详情页', '固定 3 列网格'];

/** Makes the order for a mother image of any prompt; a prompt that describes one already is kept. */
export function ensureDetailCollagePrompt(prompt: unknown, inputs: Omit<DetailCollageInputs, 'manualPrompts'>): string {
  const own = stripMarketLanguageLine(prompt);
  const described = describesDetailCollage(own) ? own : detailCollagePrompt({ ...inputs, manualPrompts: [own] });
  return singlePageRules.some((rule) => described.includes(rule))
    ? described
    : `${described}\n必须返回一张完整拼版母图：固定 3 列网格，每格是独立详情页方案；不要返回单张详情页、单张海报或连续长图。`;
}
