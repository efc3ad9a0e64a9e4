/*
 * Shows the settings that the films of a batch share and reports changes upwards, keeping no state
 * of its own. The model can only be shown, not changed, while ratio, resolution and duration are
 * open to choice.
 */
import { batchVideoModelId } from '../../core/contracts/video/capability/omni-models.ts';
import { SectionHead, Select } from '../../ui/index.ts';
import s from './batch-page.module.css';
import type { BatchSettings } from './batch-settings.ts';
import { batchVideoDurationOptions, batchVideoModelOptions, batchVideoRatioOptions } from './video-lines.ts';

type VideoSettingsProps = {
  settings: BatchSettings;
  openModels: readonly string[];
  /** Why none is open. */
  status: string;
  /**
   * Gets just the field that was changed; the receiver has to merge it into the rest.
   */
  onChange: (changes: Partial<BatchSettings>) => void;
};

/** What all films of a batch have in common. */
export function VideoSettings({ settings, openModels, status, onChange }: VideoSettingsProps) {
  // There is a single batch model, so this list has one entry or none. With none, the model field
  // is disabled and shows its placeholder, but the other three can still be set.
  const offered = batchVideoModelOptions.filter(({ value }) => openModels.includes(value));
  return (
    <>
      <div className={s.first}>
        <SectionHead title="批量参数" note={status || '仅可选择服务端当前开放的模型；最终扣点以服务端返回为准。'} />
      </div>
      <div className={s.four}>
        <Select
          label="视频模型"
          value={offered.length > 0 ? batchVideoModelId() : undefined}
          options={offered}
          placeholder="暂无可用模型"
          disabled={offered.length === 0}
          onChange={() => undefined}
        />
        <Select
          label="画面比例"
          value={settings.videoRatio}
          options={batchVideoRatioOptions}
          onChange={(videoRatio) => onChange({ videoRatio })}
        />
        <Select
          label="分辨率"
          value={settings.videoResolution}
          options={['720P', '1080P']}
          onChange={(videoResolution) => onChange({ videoResolution })}
        />
        <Select
          label="视频时长"
          value={settings.videoDuration}
          options={batchVideoDurationOptions}
          onChange={(videoDuration) => onChange({ videoDuration })}
        />
      </div>
    </>
  );
}
