/*
 * Shows a card's generation settings twice: `settingsFace` sums them up in one line, and
 * `SettingsPopover` lets them be changed. Both read the same composer form, so a change made in
 * the popover reaches the line on the next render. Groups whose list of choices is empty vanish. A
 * video route with a field schema hands its duration and extra fields to `SchemaFields`; one
 * without gets a plain group of durations.
 */
import type { CanvasNode } from '../document/canvas-records.ts';
import s from './composer.module.css';
import { type ComposerChoices, composerChoices, withParam, withResolution } from './composer-form.ts';
import { OptionGroup } from './option-group.tsx';
import { SchemaFields } from './schema-fields.tsx';
import type { Composer } from './use-composer.ts';

/** The ratio and size in force, as the button of the popover shows them. */
export function settingsFace(node: CanvasNode, { form, route }: Composer, choices: ComposerChoices): string {
  const { ratio, resolution, params } = form;
  if (node.type === 'image') {
    // The form may still hold a quality where none can be chosen; it is not shown then.
    const quality = choices.qualities.length > 0 ? params.quality : '';
    return [ratioLabel(ratio), resolution, quality].filter(Boolean).join(' · ') || '—';
  }
  const schema = route?.field_schema;
  // Without a schema the sound is shown too; with one, only if it has either key.
  const sound = !schema || 'generate_audio' in schema || 'sound' in schema;
  // With 5 seconds, 720p, ratio 'auto' and audio on, this gives '5 秒 · 720p · 自动 · 有声'. A false
  // entry drops out together with its separator, while a missing duration or ratio leaves a dash.
  return [
    params.duration_seconds ? `${params.duration_seconds} 秒` : '—',
    choices.resolutions.length > 0 && resolution,
    choices.ratios.length > 0 && (ratioLabel(ratio) || '—'),
    sound && (params.generate_audio ? '有声' : '静音'),
  ]
    .filter(Boolean)
    .join(' · ');
}

const ratioLabel = (ratio: string) => (ratio === 'auto' ? '自动' : ratio);

export function SettingsPopover({ node, composer }: { node: CanvasNode; composer: Composer }) {
  const { form, route, change, isSubmitting } = composer;
  const { ratios, resolutions, qualities, durations } = composerChoices(node, route, form);
  const isVideo = node.type === 'video';
  // Spread into each group, so all of them lock together during a submission.
  const group = { disabled: isSubmitting };
  return (
    <div className={s.settings}>
      <OptionGroup
        {...group}
        title={isVideo ? '视频比例' : '图片比例'}
        options={ratios}
        value={form.ratio}
        label={ratioLabel}
        onChange={(ratio) => change({ ...form, ratio })}
      />
      <OptionGroup
        {...group}
        title="分辨率"
        options={resolutions}
        value={form.resolution}
        onChange={(resolution) => change(withResolution(node, route, form, resolution))}
      />
      {isVideo && route?.field_schema && <SchemaFields node={node} composer={composer} />}
      {isVideo && !route?.field_schema && (
        <OptionGroup
          {...group}
          title="视频时长"
          options={durations}
          value={form.params.duration_seconds}
          label={(seconds) => `${seconds} 秒`}
          onChange={(seconds) => change(withParam(form, 'duration_seconds', seconds))}
        />
      )}
      <OptionGroup
        {...group}
        title="图片画质"
        options={qualities}
        value={form.params.quality}
        onChange={(quality) => change(withParam(form, 'quality', quality))}
      />
    </div>
  );
}
