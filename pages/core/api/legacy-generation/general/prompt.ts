/*
 * Rewrites prompt and requirements to suit the workspace and returns just those two. Each step
 * works on the texts that the one before it left: the product main order, then the workspace's own
 * shaping, then the buyer show order. For these two orders, a prompt that already describes the
 * collage is kept, so it is not wrapped in a second one.
 */
import { describesBuyerShowCollage, describesProductMainCollage } from '../../../contracts/collage-marker.ts';
import { buyerShowCollagePrompt } from '../../../contracts/collage-prompts/buyer-show.ts';
import { ensureDetailCollagePrompt } from '../../../contracts/collage-prompts/detail.ts';
import { productMainCollagePrompt } from '../../../contracts/collage-prompts/product-main.ts';
import { numberField, stripMarketLanguageLine } from '../../../contracts/request-rules/parameters.ts';
import { paramText, productHint } from '../request-fields.ts';
import { type GeneralRequest, isBuyerShowCollage, isProductMainCollage } from './classify.ts';

type Texts = Pick<GeneralRequest, 'prompt' | 'requirements'>;

/** Prompt and requirements as the workspace needs them; who orders a mother image says so in the prompt. */
export function shapeTexts(request: GeneralRequest): Texts {
  // Comes first so that shapeForWorkspace also strips the market language line from the finished
  // order.
  const ordered = isProductMainCollage(request) ? productMainTexts(request) : request;
  const shaped = shapeForWorkspace({ ...request, ...ordered });
  // Comes last, so the order is built around the prompt that the workspace step has already
  // shaped.
  return isBuyerShowCollage(request) ? buyerShowTexts({ ...request, ...shaped }) : shaped;
}

function shapeForWorkspace(request: GeneralRequest): Texts {
  const { workspace, prompt, requirements } = request;
  if (workspace === 'detail') return detailTexts(request);
  if (workspace === 'product_main') {
    // Empty requirements are filled from the prompt here; posters and sets get no such filling.
    return { prompt: stripMarketLanguageLine(prompt), requirements: stripMarketLanguageLine(requirements || prompt) };
  }
  if (workspace === 'poster' || workspace === 'multi_image') {
    return { prompt: stripMarketLanguageLine(prompt), requirements: stripMarketLanguageLine(requirements) };
  }
  return { prompt, requirements };
}

function productMainTexts({ prompt, requirements, parameters, ratio, businessMode }: GeneralRequest): Texts {
  if (describesProductMainCollage(prompt)) return { prompt, requirements };
  // The page's prompt lives on as the single manual prompt. Its requirements are not part of the
  // order, which takes the place of both texts.
  const order = productMainCollagePrompt({
    productHint: productHint(parameters),
    sellingPoints: paramText(parameters, '核心卖点', 'selling_points', 'sellingPoints'),
    outputRatio: ratio,
    businessMode,
    promptMode: paramText(parameters, '提示词模式', 'product_main_prompt_mode') || 'combined',
    manualPrompts: [prompt],
  });
  return { prompt: order, requirements: order };
}

function detailTexts({ prompt, requirements, parameters, ratio, businessMode }: GeneralRequest): Texts {
  // The grid alone says nothing here: without a count of 9 the prompt asks for 6 pages.
  const counts = ['display_output_count', 'legacy_output_count'].map((name) => numberField(parameters, name));
  // The larger of the two counts decides: 9 beside a missing one gives 9 pages, while 8 gives 6.
  const order = (text: string) =>
    ensureDetailCollagePrompt(text, {
      productHint: productHint(parameters),
      detailCount: Math.max(...counts) >= 9 ? 9 : 6,
      outputRatio: ratio,
      businessMode,
    });
  const shaped = order(prompt);
  // With empty requirements, order receives its own result, so ensureDetailCollagePrompt has to
  // cope with a text that is already an order.
  return { prompt: shaped, requirements: order(requirements || shaped) };
}

function buyerShowTexts({ prompt, requirements, parameters, ratio, businessMode }: GeneralRequest): Texts {
  if (describesBuyerShowCollage(prompt)) return { prompt, requirements };
  // What the builder takes as user requirements is the prompt; the requirements field is replaced
  // without being read.
  const order = buyerShowCollagePrompt({
    productName: paramText(parameters, '商品名称', 'product_name'),
    category: paramText(parameters, '商品类型', 'product_type'),
    scene: paramText(parameters, '图片说明', 'scene'),
    outputRatio: ratio,
    businessMode,
    userRequirements: prompt,
  });
  return { prompt: order, requirements: order };
}
