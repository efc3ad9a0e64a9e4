/** A text that the seller writes; its value lives in the page's draft. */
interface PromptField {
  name: string;
  label: string;
  placeholder: string;
}

const prompt = (label: string, placeholder: string): PromptField => ({ name: `prompt_${label}`, label, placeholder });

const schemePrompts = (count: number, name: string, placeholder: string) =>
  Array.from({ length: count }, (_, index) => prompt(`${name}${index + 1}提示词`, placeholder));

/** The prompts of a page where the seller writes one for each scheme. */
export function promptFieldsForPage(page: string): PromptField[] {
  if (page === 'product') return schemePrompts(4, '主图方案', '填写当前方案的重点要求');
  if (page === 'detail') return schemePrompts(9, '详情页方案', '填写当前详情页方案的重点要求');
  if (page === 'poster') return [prompt('单图提示词', '填写主题文案、卖点、视觉风格和氛围要求')];
  if (page === 'video') return [prompt('动作描述 / 视频提示词', '填写动作、镜头、节奏和商品展示方式')];
  return [prompt('提示词', '填写提示词')];
}
