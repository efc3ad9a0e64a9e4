import { defaultVideoDuration, videoDurationOptionsForModel } from '../../core/base/video-options.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import {
  brandRatioOptions,
  defaultPosterRatio,
  defaultResolution,
  posterRatioOptions,
  productRatioOptions,
} from './model-choices.ts';
import { offeredChoice, type PromptForm } from './prompt-form.tsx';

export const tiers = ['1K', '2K', '4K'];
export const videoDurationField = 'param_video_duration_视频时长';
export const resolutionFieldOf = (page: string): string => `param_${page}_resolution_分辨率`;
export const ratioFieldOf = (page: string): string => `param_${page === 'buyer_show' ? 'buyer' : page}_ratio_输出比例`;

/** The ratios that a page offers and the one that it starts with; nothing where it asks for none. */
export function ratioOffer(page: string, imageModel: string): { options: string[]; start: string } | undefined {
  if (page === 'buyer_show') return { options: [...productRatioOptions], start: '1:1' };
  if (page === 'detail') return { options: ['3:4', '9:16'], start: '3:4' };
  if (page === 'poster') return { options: [...posterRatioOptions(imageModel)], start: defaultPosterRatio(imageModel) };
  if (page !== 'product') return undefined;
  return { options: [...new Set([...productRatioOptions, ...(brandRatioOptions[imageModel] ?? [])])], start: '1:1' };
}

/** What the selections of the form stand at, also where it shows none. */
export function chosenSizes({ page, choices }: PromptForm, imageModel: string, videoModel: string) {
  const offer = ratioOffer(page, imageModel);
  const ratio = choices[ratioFieldOf(page)];
  // A mother image keeps the ratio that was chosen, even when its tier has no size for it.
  const isKept = page === 'detail' && isOnNewerRoad(imageModel) && ratio;
  return {
    ratio: isKept ? ratio : offer ? offeredChoice(offer.options, ratio, offer.start) : '1:1',
    resolution: offeredChoice(tiers, choices[resolutionFieldOf(page)], defaultResolution(imageModel)),
    duration: offeredChoice(
      videoDurationOptionsForModel(videoModel),
      choices[videoDurationField],
      page === 'video' ? defaultVideoDuration(videoModel) : '6',
    ),
  };
}
