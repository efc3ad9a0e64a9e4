/*
 * Writes the Chinese instruction that asks the service for one finished prompt per picture of a
 * set. `analysisTargetItems` turns the mode, the count and the photos into one target for each
 * picture, and `analysisInstructionText` sets those targets among the general rules. The caller
 * passes the targets on itself, so both calls have to get the same mode, count and photos, or the
 * text contradicts itself.
 */
import { setImageTypes } from './image-types.ts';
import { productsOf, roleLabel, type SetMaterial } from './materials.ts';
import { type SetChoices, type SetMode, setModeLabel } from './set-choices.ts';

/** What the service's writer has to write one prompt for. */
export interface AnalysisTargetItem {
  /**
   * Counted from 1, like the pictures in the text.
   */
  index: number;
  image_type: string;
  ratio: string;
  references: string[];
  target_goal: string;
  prompt_instruction: string;
}

/**
 * Typed over every mode, so a new one does not compile until it has a goal.
 */
const goals: Readonly<Record<SetMode, string>> = {
  main_image_set:
    '每张图都必须是可以单独使用的主图候选，围绕商品展示、场景、卖点、细节或转化角度展开，不能做成长页面的信息流。',
  detail_page_set:
    '每张图都是移动端商品详情页中的一屏，承担首屏、卖点、材质、场景、对比、包装或收尾转化中的一项信息，不能做成单张主图。',
};

/**
 * Joined with spaces and not line breaks, because the text becomes part of a target that must stay
 * on one line.
 */
const imageInstruction = [
  '请为这张图写一段可以直接交给图片模型的中文长提示词，字数不限，但执行细节必须完整。',
  '写明商品主体如何保真、放在画面什么位置、占画面多少，居中、偏左还是偏右，以及前景、中景和背景各是什么。',
  '写明构图方式、拍摄角度和机位、景别、焦段或透视关系。',
  '写明主光、辅光和轮廓光，阴影方向，反光，以及整体的色彩关系。',
  '写明背景层次、道具、材质质感、特写或场景信息。',
  '详情页模块要写明标题区和卖点文字区、留白比例、阅读顺序和视觉动线；主图要写明吸引点击的视觉重点和它的转化目标。',
  '提示词正文不得出现 1:1、4:3、3:4、4:5、9:16、16:9，也不得出现画布比例、图片比例、尺寸、竖版比例、横版比例等说法，比例只写在 ratio 字段里。',
].join(' ');

export function analysisTargetItems(
  { mode, count, ratio }: Pick<SetChoices, 'mode' | 'count' | 'ratio'>,
  materials: readonly SetMaterial[],
): AnalysisTargetItem[] {
  const products = productsOf(materials);
  const references = (products.length > 0 ? products : materials).map(({ token }) => token);
  // Both texts begin with a space, as they are appended directly to `imageInstruction`. Without
  // photos the rule names the form of a token but no particular one.
  const citing =
    references.length > 0
      ? ` 如果这一页需要引用素材，请把 ${references.join('、')} 插入到提示词中对应语义位置，不要把引用图单独放到说明字段。`
      : ' 如果这一页需要引用素材，请在提示词中用对应 @图片 标记表达。';
  // The number of targets follows from the image types and not from `count` directly. The type at
  // place 0 becomes picture 1.
  return setImageTypes(mode, count).map((type, place) => ({
    index: place + 1,
    image_type: type,
    ratio,
    references,
    target_goal: `第 ${place + 1} 张图是“${type}”。${goals[mode]} 请围绕当前商品和该图型单独生成最终正向提示词。`,
    prompt_instruction: imageInstruction + citing,
  }));
}

/**
 * Puts a target on a single line, with 无 where there is nothing to cite.
 */
const targetLine = (item: AnalysisTargetItem): string =>
  [
    `${item.index}. 图型：${item.image_type}`,
    `独立 ratio 字段：${item.ratio}（只用于结构化字段，不要写进 prompt 正文）`,
    `可用引用图：${item.references.join('、') || '无'}`,
    `本页任务：${item.target_goal}`,
    `引用要求：${item.prompt_instruction}`,
  ].join('；');

/**
 * An empty list joins to '', and so the fallback is used. A photo without a token goes by its
 * label, and without either by 图片.
 */
const materialLine = (materials: readonly SetMaterial[]): string =>
  materials.map(({ token, label, role }) => `${token || label || '图片'}：${roleLabel(role)}`).join('；') ||
  '未上传素材';

/** The whole task of the service's writer, a line for each rule. */
export function analysisInstructionText(
  { mode, count }: Pick<SetChoices, 'mode' | 'count'>,
  notes: string,
  materials: readonly SetMaterial[],
  targets: readonly AnalysisTargetItem[],
): string {
  // The order matters: the line that announces the page targets stands right before them, and the
  // rules after them hold for all. Notes made only of spaces count as none. The reply is asked to
  // have as many items as `count`, so the targets should be that many too.
  return [
    '请根据上传的商品图、参考图和用户需求，为一套电商图片逐张撰写可以直接用于生图的中文正向提示词。',
    '每条提示词都必须是交给图片模型的成品，不能只描述商品外观，也不要写策略说明、分析步骤或模板字段。',
    '整套图保持同一视觉风格，包括色调、光线、材质感、品牌气质、背景层次和版式秩序；但每张图按图型承担不同的信息任务，不得重复构图。',
    `本次套图模式：${setModeLabel(mode)}。`,
    mode === 'main_image_set'
      ? '主图套图的每张图都是商品列表、首图、广告和商品卡的候选图，强调商品本身、点击吸引力、完整的单幅画面和转化，不得做成长详情页或信息流切片。'
      : '详情页套图要图文结合，每张图是移动端详情页中逐屏阅读的一个模块，写明版式、商品摆放、道具、光线与色彩、文字区域和阅读顺序，覆盖卖点、材质细节、使用场景、对比和收尾转化，不得写成商品列表主图或封面。',
    '主图套图和详情页套图是两种不同的任务，提示词、构图和文案策略不得共用。',
    '主图套图的每条最终提示词只服务于一张主图，详情页套图的每条只服务于一屏详情页；两者不得互换，也不能只靠图型名称来区分。',
    `本次张数结构：${count} 张。常用的 4、6、9、12 张拆分可以作为分析参考，但不得直接当作最终提示词模板。`,
    `用户补充需求：${notes.trim() || '用户没有补充说明，请只依据商品图和素材角色进行分析。'}`,
    `本次素材角色：${materialLine(materials)}`,
    '比例只写在 ratio 字段里。提示词正文不得出现 1:1、4:3、3:4、4:5、9:16、16:9，也不得出现竖版、横版、画布比例、图片比例或尺寸等说法，只写画面中看得见的内容。',
    '下面每一项都是独立的页面目标，请结合当前商品、参考图和图型逐张分析，不得用一条通用提示词套用全部图片。',
    ...targets.map(targetLine),
    '商品图是画面主体，品类、外观、颜色、材质、包装比例和核心结构必须保持不变，不得改款、改色、变形或更换包装。',
    '参考图、场景参考、风格参考和模特参考用来反推构图、光线、色调、背景质感、镜头语言、道具和氛围，再据此为当前商品写出新的提示词。',
    '每条提示词都要达到专业执行的细致程度，至少写明主体摆放、画面构图、拍摄角度和机位、景别、焦段或透视、主光、辅光和轮廓光、阴影方向、背景层次、道具、材质质感、配色、清晰度、版式留白和电商阅读路径。',
    '提示词不限固定字数，但不得为了简短而省略核心细节：构图、光线、机位、景别、焦段、主体占比、前景中景和背景、阴影方向、材质质感、色彩关系、文字区域、留白比例和视觉动线。',
    '高级、干净、有质感、真实、好看等笼统的词，只有配上具体的光线、构图、材质、颜色、角度和执行方式时才可以使用。',
    '主图套图围绕主视觉、白底或干净主体、卖点、细节、场景、人群痛点、SKU 或套装以及转化来组织，每张都是可用的主图。',
    '详情页套图围绕首屏、卖点、成分或结构、材质细节、使用场景、痛点对比、包装与开箱以及收尾转化来组织，每张都是一个详情页模块。',
    '主图提示词读起来应像一张商品摄影或广告画面：写明商品大小、居中还是偏置、前后关系、吸引点击的重点、卖点如何被看见、光线质感以及在平台上的辨识度。',
    '详情页提示词读起来应像一屏移动端详情设计：写明版面分区、图文层级、预留的标题区和卖点区、商品图与信息模块的关系、纵向阅读顺序以及特写或场景的呈现。',
    '详情页提示词必须是真正的详情屏，包含信息层级、视觉焦点、文案留白、商品与辅助元素、手机阅读顺序和转化目标，不能只是普通商品摄影。',
    '主图提示词必须是真正的主图候选：突出商品和一个明确的卖点，干净、可信、让人想点击，不能做成信息堆叠的长图。',
    '返回的 items 数量必须等于本次张数，每项包含 index、image_type、ratio、references 和 prompt；prompt 只写该图最终的中文正向提示词，不写解释、标题、比例、尺寸、模板字段或负向内容。',
    '需要引用参考图时，把 @图片1、@图片2 等标记写进提示词正文的对应位置，例如“@图片1 中的商品立在浅色石台中央”；只写在 references 字段里是不够的。',
    '不得返回模板占位或说明文字，例如 Asset type、画布尺寸、移动端详情页套图中的，也不得返回通用占位说明、以往商品的提示词或负向词模板。',
  ].join('\n');
}
