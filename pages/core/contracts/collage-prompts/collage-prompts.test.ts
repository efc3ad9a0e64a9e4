/*
 * Checks the texts that order a mother image for main pictures, buyer photos and detail pages, and
 * the markers that recognise such an order in a user's prompt. Prompts are split into lines and
 * read by position, so adding or moving a fixed line in a builder shifts the expected indexes
 * here. The last test ties both sides together: what the builders write must be recognised by the
 * markers.
 */
import { describe, expect, test } from 'vitest';
import { describesBuyerShowCollage, describesProductMainCollage } from '../collage-marker.ts';
import { buyerShowCollagePrompt } from './buyer-show.ts';
import { detailCollagePrompt, ensureDetailCollagePrompt } from './detail.ts';
import { productMainCollagePrompt } from './product-main.ts';

const lines = (prompt: string) => prompt.split('\n');

describe('four main pictures', () => {
  // No inputs means the mode `auto`, where blank selling points are replaced by a request to draw
  // them from the picture.
  test('are planned by the service when nothing is given', () => {
    const prompt = lines(productMainCollagePrompt());
    expect(prompt).toHaveLength(82);
    expect(prompt.slice(1, 6)).toEqual([
      '',
      '【商品信息】',
      '商品名称：商品',
      '核心卖点：',
      '未填写，请根据商品图自动提炼核心卖点。',
    ]);
    expect(prompt).toContain('母图包含 4 张独立主图方案，布局固定为 2 列 x 2 行，单格比例 1:1。');
    expect(prompt).toContain('整张母图目标尺寸为 2880x2880，最终每格裁切后为 1440x1440。');
    // The automatic order uses neither the user's texts nor the platform, so giving them changes
    // nothing.
    expect(productMainCollagePrompt({ manualPrompts: ['a'], platform: '抖音' })).toBe(productMainCollagePrompt());
  });

  // Spaces inside a ratio don't count, so ` 3 : 4 ` finds its own size. 16:9 has no size and falls
  // back to that of 1:1. A given pixel size replaces the sentence for the ratio altogether.
  test.each([
    [{ outputRatio: ' 3 : 4 ' }, '整张母图目标尺寸为 2160x2880，最终每格裁切后为 1080x1440。'],
    [{ outputRatio: '9:16' }, '整张母图目标尺寸为 2016x3584，最终每格裁切后为 1008x1792。'],
    [{ outputRatio: '16:9' }, '整张母图目标尺寸为 2880x2880，最终每格裁切后为 1440x1440。'],
    [
      { outputRatio: '3:4', motherPixelSize: '2048x2048' },
      '整张母图目标尺寸为 2048x2048，客户端按 2 列 x 2 行等分裁切，保留母图实际像素，不放大为其他分辨率。',
    ],
  ])('with %j have one size sentence', (inputs, sentence) => {
    // Both ways through the builder have to state the size exactly once, or the order would
    // contradict itself.
    for (const promptMode of ['auto', 'combined']) {
      const sizes = lines(productMainCollagePrompt({ ...inputs, promptMode })).filter((line) =>
        line.startsWith('整张母图目标尺寸为'),
      );
      expect(sizes).toEqual([sentence]);
    }
  });

  test('take the texts of the user cell by cell', () => {
    const prompt = productMainCollagePrompt({ promptMode: 'separate', manualPrompts: [' a ', '', 'c', ' '] });
    // Without a platform or cross-border mode the market line drops out, which leaves nine fixed
    // lines; the user's block starts at index 9.
    expect(lines(prompt).slice(9)).toEqual([
      '四格内容要求：',
      '左上方案：a',
      '右上方案：根据商品图自动匹配卖点、构图和文案。',
      '左下方案：c',
      '右下方案：根据商品图自动匹配卖点、构图和文案。',
    ]);
    // With no text in any cell the whole block is left out, not filled with four default schemes.
    const blank = productMainCollagePrompt({ promptMode: 'separate', manualPrompts: ['', ' ', '', ''] });
    expect(lines(blank)).toHaveLength(9);
  });

  test('take them together otherwise', () => {
    const prompt = productMainCollagePrompt({ promptMode: 'combined', manualPrompts: ['x', ' ', 'y'] });
    // Blank texts are dropped and the others joined by an empty line, which shows up here as ''
    // between x and y.
    expect(lines(prompt).slice(9)).toEqual(['用户补充要求：', 'x', '', 'y']);
  });

  test.each([
    [{ platform: '抖音' }, '抖音'],
    [{ businessMode: 'cross' }, '跨境电商'],
    [{ businessMode: 'crossBorder', platform: 'Temu' }, 'Temu'],
    [{ businessMode: 'domestic' }, null],
  ])('for %j are made for the market %s', (inputs, market) => {
    // Index 7 is the place of the market line. For a domestic product without a platform it is
    // gone, and the next fixed line moves up into its place.
    const line = lines(productMainCollagePrompt({ ...inputs, promptMode: 'combined' }))[7];
    const expected = `面向${market}，按目标市场的电商主图审美设计，但不要在画面中生成文字。`;
    expect(line === expected).toBe(market !== null);
  });
});

describe('four buyer photos', () => {
  test('show the same person, in the language of the market', () => {
    const prompt = lines(
      buyerShowCollagePrompt({ businessMode: 'crossBorder', scene: '客厅', userRequirements: '自然' }),
    );
    expect(prompt[1]).toBe('商品名称 / 类型：商品。');
    expect(prompt[3]).toBe('整张母图目标尺寸为 2160x2880，最终每格裁切后为 1080x1440。');
    expect(prompt.slice(9, 14)).toEqual([
      '面向跨境电商，文案语言：English。',
      '用户补充要求：',
      '客厅',
      '自然',
      '【同组人物一致性：必须遵守】',
    ]);
    // Ten fixed lines, three for the heading and the two wishes, and five about the person.
    expect(prompt).toHaveLength(18);
  });

  test.each([
    [{}, '先确定唯一一位成年人物，再以这一人物完成本组四张照片。'],
    [{ regenerateModel: true }, '先确定唯一一位成年人物，再以这一人物完成本组四张照片。'],
    [{ hasBuyerReference: true }, '保留买家参考图中同一位成年人物作为本组唯一模特，四格都使用这一人物身份。'],
    [
      { hasBuyerReference: true, regenerateModel: true },
      '换模特只表示选择另一位唯一的成年模特，整组四格共同使用这一位新模特，不是每格分别换人。',
    ],
  ])('with %j choose the person', (inputs, line) => {
    // The line that chooses the person is the middle one of the last five, hence third from the
    // end.
    expect(lines(buyerShowCollagePrompt(inputs)).at(-3)).toBe(line);
  });

  test('can do without people', () => {
    const prompt = lines(buyerShowCollagePrompt({ productName: '水杯', category: '家居', requirePerson: false }));
    expect(prompt[1]).toBe('商品名称 / 类型：水杯 / 家居。');
    // No wishes were given, so the market line is followed directly by the single line that takes
    // the place of the five about the person.
    expect(prompt.slice(9)).toEqual([
      '面向国内电商，文案语言：中文。',
      '本组只展示商品与自然使用环境，不生成人物或人脸；参考图仅参考场景、构图和氛围，不引用其中人物。',
    ]);
  });
});

describe('detail pages', () => {
  test('fill three columns', () => {
    expect(detailCollagePrompt({ detailCount: 6 })).toContain('6 张独立详情页方案，固定布局为 3 列 x 2 行。');
    expect(detailCollagePrompt({ detailCount: 9 })).toContain('9 张独立详情页方案，固定布局为 3 列 x 3 行。');
  });

  // The sentence added to a prompt that describes a grid but contains none of the phrases that
  // rule out a single page.
  const rule =
    '必须返回一张完整拼版母图：固定 3 列网格，每格是独立详情页方案；不要返回单张详情页、单张海报或连续长图。';

  // The first two prompts describe no grid and are wrapped in the full order, which already has
  // such a phrase. The next two describe one and get the rule added. The last contains `固定 3 列网格`
  // itself, so nothing is added. The line about market and language is removed from the prompts
  // that have it.
  test.each([
    ['白底产品图', detailCollagePrompt({ detailCount: 9, manualPrompts: ['白底产品图'] })],
    ['', detailCollagePrompt({ detailCount: 9 })],
    ['排成 3 列 x 3 行', `排成 3 列 x 3 行\n${rule}`],
    ['蓝色调，3×2\n面向国内电商，文案语言：中文。', `蓝色调，3×2\n${rule}`],
    ['固定 3 列网格，蓝色调\n面向国内电商，文案语言：中文。', '固定 3 列网格，蓝色调'],
  ])('are ordered by any prompt: %j', (prompt, expected) => {
    expect(ensureDetailCollagePrompt(prompt, { detailCount: 9 })).toBe(expected);
    // A second pass must change nothing; otherwise a prompt handled twice would collect the rule
    // again.
    expect(ensureDetailCollagePrompt(expected, { detailCount: 9 })).toBe(expected);
  });
});

// The two markers differ on 四张照片: four pictures of any kind are enough for buyer photos, while
// main pictures need 四张主图 or a sign of the grid.
test('a prompt of the user that orders a mother image is recognised', () => {
  const prompts = ['做成 2 × 2', '四格漫画', '四张主图', '四张照片', '一张主图'];
  expect(prompts.map(describesProductMainCollage)).toEqual([true, true, true, false, false]);
  expect(prompts.map(describesBuyerShowCollage)).toEqual([true, true, true, true, false]);
  expect(describesProductMainCollage(productMainCollagePrompt())).toBe(true);
  expect(describesBuyerShowCollage(buyerShowCollagePrompt())).toBe(true);
});
