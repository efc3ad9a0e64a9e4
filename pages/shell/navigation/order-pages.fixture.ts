import { expect, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { PageId } from '../../core/base/page-id.ts';
import { pressElsewhere } from '../../ui/second-click.fixture.ts';

/** What went before the next press. */
export type Situation =
  | 'one failed'
  | 'they are still being made'
  | 'one is added'
  | 'their folder was gone'
  | 'the list has dropped them'
  | 'all are there';

export interface OrderPage {
  market?: BusinessMode;
  model?: string;
  /** Brings two things that are paid for one by one, or a single one. */
  fill: () => Promise<void>;
  /** Brings another one. */
  add?: () => Promise<void>;
  /** What changes nothing in the end, such as the same file once more. */
  redo?: () => Promise<void>;
  isSingle?: true;
  /** After a restart the form is as it was left. */
  isKept?: true;
  button: string | RegExp;
  /** Closes what tells that all has ended. */
  close?: string;
  /** How the page counts what the seller has. The last two draw anew from the same words. */
  unit: '张' | '项' | '条' | '图片' | '视频';
  /** How much he has of what the next press makes, where it isn't all that was made. */
  has?: Partial<Record<Situation, number>>;
  /** The next press is refused, or makes something else. */
  bars?: readonly Situation[];
}

const untilSaved = ['they are still being made', 'their folder was gone'] as const;
/** As from a folder, where a photo keeps its time. */
const photos = async (names: string) => {
  const picked = new DataTransfer();
  for (const name of names) picked.items.add(await photo(name));
  return picked;
};
export const upload = (label: string) => async (names: string) => {
  const input = page.getByLabelText(label, { exact: true }).first();
  await expect.element(input).toBeInTheDocument();
  (input.element() as HTMLInputElement).files = (await photos(names)).files;
  input.element().dispatchEvent(new Event('change', { bubbles: true }));
};
const uploadFilm = async () => {
  const input = () => document.querySelector<HTMLInputElement>('input[type="file"][accept*="video"]');
  await expect.poll(input).not.toBeNull();
  const picked = new DataTransfer();
  picked.items.add(new File([oneSecond()], '甲.mp4', { type: 'video/mp4', lastModified: 1 }));
  Object.assign(input() ?? {}, { files: picked.files });
  input()?.dispatchEvent(new Event('change', { bubbles: true }));
};
const paste = async (area: string, name: string) => {
  const target = page.getByRole('group', { name: area });
  await expect.element(target).toBeInTheDocument();
  const clipboardData = await photos(name);
  target.element().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
};
const check = (name: string) => page.getByRole('checkbox', { name }).click();

const white = {
  fill: () => upload('批量上传商品图')('甲乙'),
  add: () => upload('批量上传商品图')('甲乙丙'),
  button: '开始生成',
  unit: '张',
} as const;
const sku = {
  async fill() {
    await upload('上传商品图')('甲');
    await check('两支装');
  },
  add: () => check('三支装'),
  async redo() {
    await upload('添加风格参考图')('丁');
    await page.getByLabelText('参考方式').selectOptions('只参考背景');
    await page.getByRole('button', { name: '删除参考图1' }).click();
  },
  button: /生成 SKU 图$/,
  unit: '张',
} as const;
const clone = {
  fill: () => upload('上传参考/商品图')('甲乙丙'),
  add: () => upload('上传参考/商品图')('丁'),
  button: '开始生成',
  unit: '张',
} as const;
const picture = {
  async fill() {
    await upload('上传参考图')('甲');
    await page.getByRole('textbox', { name: '生成提示词' }).fill('晨光');
    await page.getByLabelText('生成张数').selectOptions('2 张');
  },
  button: '立即生成图片',
  unit: '图片',
} as const;
const choosePoses = async (...places: number[]) => {
  await page.getByRole('button', { name: '打开姿势库' }).click();
  for (const place of places) await page.getByRole('button', { name: `姿势 0${place}` }).click();
  await page.getByRole('button', { name: '确认选择' }).click();
  pressElsewhere();
};
const fillPosesOf = async (mode: string) => {
  await paste('上传模特图', '甲');
  await page.getByText(mode, { exact: true }).click();
  await page.getByLabelText('成品张数').selectOptions('2 张');
};
const uploadFolder = async (names: string) => {
  vi.spyOn(File.prototype, 'webkitRelativePath', 'get').mockImplementation(function (this: File) {
    return `模特/${this.name}`;
  });
  await upload('选择模特图文件夹')(names);
};
const write = (index: number, text = `第 ${index} 屏放在晨光里`) =>
  page.getByLabelText(`第 ${index} 张提示词`).fill(text);
const productSet = {
  async fill() {
    await upload('上传商品图')('甲');
    await page.getByLabelText('套图数量').selectOptions('2 张');
    await write(1);
    await write(2);
  },
  async add() {
    await page.getByLabelText('套图数量').selectOptions('3 张');
    await write(3);
  },
  button: '生成套图',
  unit: '张',
  bars: untilSaved,
} as const;
const packages = {
  async fill() {
    await upload('批量上传商品图')('甲乙');
    for (const step of ['主图', '详情页']) {
      await page.getByRole('tab', { name: `${step}参数` }).click();
      await check(`启用${step}`);
    }
    await page.getByRole('tab', { name: '执行' }).click();
  },
  add: () => upload('批量上传商品图')('丙'),
  button: '开始生成',
  unit: '项',
} as const;

const sheets = {
  fill: () => upload('上传多少个商品就创建多少条线路')('甲乙'),
  add: () => upload('已选择 2 个文件')('甲乙丙'),
  button: /^开始(批量)?生成$/,
  close: '知道了',
  unit: '条',
} as const;
const films = {
  async fill() {
    await upload('上传多少个参考图就创建多少条线路')('甲');
    await page.getByLabelText('视频任务 01').fill('杯子转动');
    await page.getByLabelText('视频任务 02').fill('镜头上升');
  },
  add: () => page.getByLabelText('视频任务 03').fill('杯子转动'),
  button: '开始批量生成',
  close: '知道了',
  unit: '条',
} as const;
const buyerShow = {
  async fill() {
    await upload('上传商品图')('甲');
    await page.getByLabelText('商品名称').fill('杯子');
    await page.getByLabelText('母图清晰度').selectOptions('1K');
  },
  // The press is refused until something is changed.
  async redo() {
    await upload('上传买家参考图')('丁');
    await page.getByRole('radio', { name: '高', exact: true }).click();
    await page.getByRole('button', { name: '移除买家参考图' }).click();
  },
  button: '生成 4 张买家秀',
  // The photos and their comment.
  unit: '项',
} as const;

const film = {
  isSingle: true,
  fill: () => page.getByRole('textbox', { name: '提示词' }).fill('杯子转动'),
  add: () => page.getByRole('textbox', { name: '提示词' }).fill('镜头上升'),
  async redo() {
    await page.getByRole('textbox', { name: '提示词' }).fill('杯子转动。');
    await page.getByRole('textbox', { name: '提示词' }).fill('杯子转动');
  },
  button: '立即生成视频',
  unit: '视频',
} as const;
const motion = {
  ...film,
  async fill() {
    await uploadFilm();
    await upload('添加参考图')('甲');
  },
  async add() {
    await page.getByRole('button', { name: '删除图1' }).click();
    await upload('添加参考图')('乙');
  },
  async redo() {
    await page.getByRole('button', { name: '删除图1' }).click();
    await upload('添加参考图')('甲');
  },
  unit: '条',
  bars: ['they are still being made'],
} as const;
const tools = {
  isSingle: true,
  fill: uploadFilm,
  add: () => page.getByText('4K', { exact: true }).click(),
  redo: uploadFilm,
  button: '开始处理',
  unit: '条',
  bars: ['they are still being made'],
} as const;

/** A press makes what is missing alone. */
const buyerShows: Omit<OrderPage, 'unit'> = {
  async fill() {
    await upload('上传商品图')('甲乙');
    await page.getByLabelText('母图清晰度').selectOptions('1K');
    await page.getByLabelText('批量商品类型').fill('杯子');
    await page.getByRole('button', { name: '填入空白商品类型' }).click();
  },
  button: /^开始生成/,
};

const list = async (text: string) => {
  await page.getByLabelText('文案内容').fill(text);
  await page.getByRole('button', { name: '加入文案清单' }).click();
  await page.getByRole('button', { name: '下一步：配音' }).click();
};

/** A press voices what is missing alone. */
export const speech: OrderPage = {
  async fill() {
    await page.getByLabelText('文案内容').fill('早安');
    await page.getByRole('button', { name: '加入文案清单' }).click();
    await list('晚安');
  },
  async add() {
    await page.getByRole('button', { name: '修改文案' }).click();
    await list('午安');
  },
  redo: () => page.getByRole('button', { name: /男声/ }).click(),
  button: '生成音频',
  unit: '条',
};

/** These order nothing again. */
type OrdersOnce =
  // They pay only for what is missing.
  | 'digital_human'
  | 'buyer_show_batch'
  // Each card, each message and each text is an order of its own.
  | 'canvas'
  | 'ai_agent_workflow'
  | 'ai_director'
  | 'content_agent'
  | 'xiaohongshu_note'
  | 'douyin_post'
  // No entry leads there, or they are closed.
  | 'product'
  | 'product_main_ai'
  | 'detail'
  | 'poster'
  | 'video_upscale'
  | 'video_replace_person'
  | 'video_replace_face'
  | 'video_replace_product'
  | 'hidden_watermark_remove'
  // The same page as `video_tools`.
  | 'video_subtitle_erase'
  | FreePage;

/** What they do costs no points. */
type FreePage =
  | 'dashboard'
  | 'watermark_remove'
  | 'dou_shop_collector'
  | 'asset_library'
  | 'style_library'
  | 'templates'
  | 'task_center'
  | 'history'
  | 'account'
  | 'points'
  | 'recharge'
  | 'tickets'
  | 'usage'
  | 'guide'
  | 'version'
  | 'settings';

const onBothRoads = (name: string, orderPage: OrderPage): Readonly<Record<string, OrderPage>> => ({
  [name]: orderPage,
  [`${name} with Ombrix3.5`]: { ...orderPage, model: 'Ombrix3.5', bars: untilSaved },
});

/** The pages of `useImageOrders`. An entry here brings a new one into every test of the others. */
export const imageOrderPages = {
  white: onBothRoads('白底图', white),
  sku_image: onBothRoads('SKU 图片生成', sku),
  hot_clone: onBothRoads('一键复刻爆款', clone),
};
/** Those whose press orders several pictures, of which some can be left behind. */
export const imageOrderPageIds = (Object.keys(imageOrderPages) as (keyof typeof imageOrderPages)[]).filter((id) =>
  Object.values(imageOrderPages[id]).every(({ isSingle }) => !isSingle),
);

/** By page, and by what the seller calls it. A new page that is paid for has to join. */
export const orderPages: Readonly<Record<Exclude<PageId, OrdersOnce>, Readonly<Record<string, OrderPage>>>> = {
  multi_image: {
    '图片生成 with Ombrix3.0': { ...picture, model: 'Ombrix3.0' },
    '图片生成 with Ombrix3.5': { ...picture, model: 'Ombrix3.5' },
  },
  ...imageOrderPages,
  product_package: {
    一键商品素材包: { ...packages, bars: ['they are still being made'] },
    '一键商品素材包 with Ombrix3.5': { ...packages, model: 'Ombrix3.5', bars: untilSaved },
  },
  pose_studio: {
    模特换姿: {
      async fill() {
        await paste('上传模特图', '甲');
        await choosePoses(1, 2);
      },
      add: () => choosePoses(3),
      button: '立即生成',
      unit: '张',
      bars: ['they are still being made'],
    },
    '模特换姿, 文字换姿': {
      async fill() {
        await fillPosesOf('文字换姿');
        await page.getByRole('textbox', { name: '生成提示词' }).fill('双手叉腰');
      },
      add: () => page.getByLabelText('成品张数').selectOptions('3 张'),
      button: '立即生成',
      unit: '图片',
    },
    '模特换姿, 智能换姿': {
      fill: () => fillPosesOf('智能换姿'),
      button: '立即生成',
      unit: '图片',
    },
    '模特换姿, 文件夹批量': {
      async fill() {
        await page.getByText('文件夹批量', { exact: true }).click();
        await uploadFolder('甲乙');
        // The page has kept those of an earlier start.
        if (page.getByRole('button', { name: '打开姿势库', disabled: false }).query()) await choosePoses(1);
      },
      async redo() {
        await page.getByRole('button', { name: '新建批次' }).click();
        await page.getByRole('dialog').getByRole('button', { name: '新建批次' }).click();
        await uploadFolder('甲乙');
      },
      button: '立即生成',
      unit: '张',
    },
  },
  pose_generation: {
    姿势参考生图: {
      async fill() {
        await upload('上传模特图')('甲');
        await upload('上传服装图')('乙丙');
        await page.getByLabelText('提示词').fill('自然光');
        await page.getByRole('button', { name: '绑定姿势库' }).click();
        await page.getByRole('button', { name: '绑定全部姿势' }).click();
        pressElsewhere();
      },
      add: () => upload('添加服装图')('丁'),
      isKept: true,
      button: /^开始生成/,
      unit: '图片',
    },
  },
  outfit_batch: {
    批量换装: {
      async fill() {
        await upload('本地批量添加衣服')('甲乙');
        // Until then its buttons take nothing else.
        await expect.element(page.getByText('素材已保存在本地')).toBeVisible();
        await upload('本地批量添加模特')('丙');
      },
      add: () => upload('本地批量添加衣服')('丁'),
      isKept: true,
      button: /^开始生成/,
      unit: '张',
      // A press makes what is missing alone, until something changes.
      has: {
        'one failed': 0,
        'they are still being made': 0,
        'their folder was gone': 0,
        'the list has dropped them': 0,
        'all are there': 0,
      },
    },
  },
  buyer_show: {
    买家秀: buyerShow,
    '买家秀, first without a comment': {
      ...buyerShow,
      isSingle: true,
      async fill() {
        await buyerShow.fill();
        await check('同时生成评语');
      },
      add: () => check('同时生成评语'),
      bars: untilSaved,
    },
  },
  ecommerce_set_designer: {
    商品套图: productSet,
    '商品套图 with Ombrix3.5': { ...productSet, model: 'Ombrix3.5' },
    '商品套图, of which one prompt was changed': {
      ...productSet,
      model: 'Ombrix3.5',
      redo: () => write(2, '放在窗边'),
      has: {
        'they are still being made': 1,
        'one is added': 1,
        'their folder was gone': 1,
        'the list has dropped them': 1,
        'all are there': 1,
      },
      bars: [],
    },
  },
  batch: {
    批量任务: sheets,
    '批量任务 with Ombrix3.5': { ...sheets, model: 'Ombrix3.5' },
  },
  video: { 视频生成: film },
  motion_transfer: { 动作迁移: motion },
  video_tools: { 视频处理: tools },
  videoBatch: {
    视频批量: films,
    跨境视频批量: { ...films, market: 'crossBorder' },
  },
};

const { video_tools: _, ...listedPages } = orderPages;
const { 批量换装: outfits, 姿势参考生图: poses } = { ...orderPages.outfit_batch, ...orderPages.pose_generation };

/** All pages whose results come into the seller's folder, also those that order nothing again, and on both roads. */
export const savingPages: Partial<Record<PageId, Readonly<Record<string, OrderPage | undefined>>>> = {
  ...listedPages,
  buyer_show_batch: { 买家秀批量: { ...buyerShows, unit: '项' } },
  outfit_batch: { 批量换装: outfits, '批量换装 with Ombrix3.0': outfits && { ...outfits, model: 'Ombrix3.0' } },
  pose_generation: { 姿势参考生图: poses, '姿势参考生图 with Ombrix3.0': poses && { ...poses, model: 'Ombrix3.0' } },
};

export async function photo(name: string): Promise<File> {
  const canvas = new OffscreenCanvas(8, 8);
  canvas.getContext('2d');
  return new File([await canvas.convertToBlob()], `${name}.png`, { type: 'image/png', lastModified: 1 });
}

/** A sound without a picture is enough for a page that asks how long a film is. */
function oneSecond(): Uint8Array<ArrayBuffer> {
  const rate = 8_000;
  const bytes = new Uint8Array(44 + rate).fill(128);
  const view = new DataView(bytes.buffer);
  const words = { 0: 'RIFF', 8: 'WAVEfmt ', 36: 'data' };
  for (const [place, word] of Object.entries(words)) bytes.set(new TextEncoder().encode(word), Number(place));
  for (const [place, value] of [
    [4, 36 + rate],
    [16, 16],
    [24, rate],
    [28, rate],
    [40, rate],
  ] as const) {
    view.setUint32(place, value, true);
  }
  for (const [place, value] of [
    [20, 1],
    [22, 1],
    [32, 1],
    [34, 8],
  ] as const) {
    view.setUint16(place, value, true);
  }
  return bytes;
}
