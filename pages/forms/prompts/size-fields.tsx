/*
 * Renders the size controls of a generation form: resolution, ratio and, for video, ratio and
 * duration. The page and the model decide whether the seller gets a select bound to the form, a
 * select driven by the mother image's `status`, or a fixed text. The caller passes in the current
 * ratio and resolution, so these components hold no state and derive what they show anew on each
 * render.
 */
import {
  defaultVideoDuration,
  isSelectableVideoModel,
  videoDurationOptionsForModel,
  videoRatioOptionsForModel,
} from '../../core/base/video-options.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { estimatedOutputSizeForPage } from '../../core/tasks/slicing/output-sizes.ts';
import { Select } from '../../ui/index.ts';
import { FixedSetting } from '../fields/fixed-setting.tsx';
import { capabilityTierOptions } from '../fields/tier-and-ratio.ts';
import { ratioFieldOf, ratioOffer, resolutionFieldOf, tiers, videoDurationField } from './chosen-sizes.ts';
import { brandRatioOptions, defaultResolution } from './model-choices.ts';
import { type MotherImageStatus, motherImageRatios, motherImageText } from './mother-image.ts';
import { FormSelect, type PromptForm } from './prompt-form.tsx';

type SizeFieldsProps = {
  form: PromptForm;
  imageModel: string;
  ratio: string;
  resolution: string;
  status: MotherImageStatus | undefined;
};

/** How large the pictures become: chosen where the model allows it, named where it doesn't. */
export function ResolutionField({ form, imageModel, ratio, resolution, status }: SizeFieldsProps) {
  const { page } = form;
  // Shared by the poster and brand-ratio selects below; the detail select takes just its name,
  // since its value comes from `status`.
  const select = { form, name: resolutionFieldOf(page), options: tiers, start: defaultResolution(imageModel) };
  if (page === 'poster') return <FormSelect {...select} label="分辨率" />;
  if (page !== 'product' && page !== 'detail') return null;
  // Has to come before the check for the newer road: a model with brand ratios gets its own select
  // here, whichever road it is on.
  if (page === 'product' && imageModel in brandRatioOptions) {
    // One mother image is cut two by two, so a single generation yields the four pictures.
    const text = `${resolution} 母图 · 2×2 切为 4 张；按 1 张母图生成并切片，实际扣点以服务端确认为准。`;
    return <FormSelect {...select} label="母图清晰度" hint={text} />;
  }
  if (!isOnNewerRoad(imageModel)) {
    return (
      <FixedSetting
        label="分辨率"
        value={estimatedOutputSizeForPage(page, ratio, imageModel)}
        note="按最终单张预览估算，实际以服务端和本地处理结果为准。"
      />
    );
  }
  const text = motherImageText(status, ratio);
  // Nothing to choose here: the text follows from the status and the ratio.
  if (page === 'product') {
    return (
      <FixedSetting
        label="分辨率"
        value={text}
        note="按母图实际像素裁切，不放大为 2K 或 4K；最终消耗以服务端确认为准。"
      />
    );
  }
  // Just the detail page on the newer road gets this far. Without a status the select shows 1K,
  // has no options and drops a change; with one, the choice goes to `onResolutionChange` instead
  // of `form.choose`.
  return (
    <Select
      name={select.name}
      label="母图清晰度"
      value={status?.resolution || '1K'}
      disabled={status?.disabled}
      options={status ? capabilityTierOptions(status, status.resolution) : []}
      hint={`${text}；按母图实际像素裁切，切片不等同母图清晰度。最终消耗以服务端确认为准。`}
      onChange={(tier) => status?.onResolutionChange(tier)}
    />
  );
}

export function RatioField({ form, imageModel, ratio, status }: SizeFieldsProps) {
  const { page } = form;
  const offer = ratioOffer(page, imageModel);
  if (!offer) return null;
  const name = ratioFieldOf(page);
  // The offer of `ratioOffer` is used as it is, except for detail pages on the newer road, whose
  // ratios depend on the mother image's status.
  if (page !== 'detail' || !isOnNewerRoad(imageModel)) {
    return <FormSelect form={form} name={name} label="输出比例" {...offer} />;
  }
  return (
    <Select
      name={name}
      label="输出比例"
      value={ratio}
      options={motherImageRatios(status, ratio)}
      onChange={(chosen) => form.choose(name, chosen)}
    />
  );
}

export function VideoSettings({ form, videoModel }: { form: PromptForm; videoModel: string }) {
  // These models take neither setting, so the seller reads what will happen instead of getting
  // selects without effect.
  if (!isSelectableVideoModel(videoModel)) {
    return (
      <>
        <FixedSetting label="画面比例" value="按照上传图片比例匹配" note="当前视频模型会跟随上传参考图比例。" />
        <FixedSetting label="视频时长" value="默认 8 秒" note="当前视频模型不支持指定时长。" />
      </>
    );
  }
  return (
    <>
      <FormSelect
        form={form}
        name="param_video_ratio_画面比例"
        label="画面比例"
        options={videoRatioOptionsForModel(videoModel)}
        start="9:16"
      />
      <FormSelect
        form={form}
        name={videoDurationField}
        label="视频时长"
        options={videoDurationOptionsForModel(videoModel)}
        start={defaultVideoDuration(videoModel)}
      />
    </>
  );
}
