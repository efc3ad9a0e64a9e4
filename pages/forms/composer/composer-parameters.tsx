/*
 * Lays out the selects for the settings of a generation and keeps no value itself: each one shows
 * what the page passes in and reports a choice through a callback, which may be left out. A
 * control with a switch shows unless the page turns it off; the resolution has no switch. Missing
 * options count as an empty list, which `ComposerSelectField` turns into a placeholder.
 */
import { FieldGrid } from '../../ui/index.ts';
import type { ParameterProps } from './composer-props.ts';
import { ComposerSelectField } from './composer-select-field.tsx';

/** Model, ratio, resolution, format and count. */
export function ComposerParameters(props: ParameterProps) {
  // The count is a number for the page but a string in its select: 4 is shown as "4", and a choice
  // goes back through `Number`. An undefined count stays undefined instead of becoming the text
  // "undefined".
  const { parameterLabels: labels = {}, count, modelsBeingRead: beingRead } = props;
  return (
    <FieldGrid>
      {(props.showModelControl ?? true) && (
        <ComposerSelectField
          label={labels.model ?? '模型'}
          value={props.model}
          options={props.modelOptions ?? []}
          beingRead={beingRead}
          onChange={(model) => props.onModelChange?.(model)}
        />
      )}
      {(props.showRatioControl ?? true) && (
        <ComposerSelectField
          label={labels.ratio ?? '图片比例'}
          value={props.ratio}
          options={props.ratioOptions ?? []}
          beingRead={beingRead}
          onChange={(ratio) => props.onRatioChange?.(ratio)}
        />
      )}
      <ComposerSelectField
        label={labels.resolution ?? '分辨率'}
        value={props.resolution}
        options={props.resolutionOptions ?? []}
        beingRead={beingRead}
        onChange={(resolution) => props.onResolutionChange?.(resolution)}
      />
      {(props.showFormatControl ?? true) && (
        <ComposerSelectField
          label={labels.format ?? '输出格式'}
          value={props.format}
          options={props.formatOptions ?? []}
          onChange={(format) => props.onFormatChange?.(format)}
        />
      )}
      {(props.showCountControl ?? true) && (
        <ComposerSelectField
          label={labels.count ?? '生成张数'}
          value={count === undefined ? undefined : String(count)}
          options={props.countOptions ?? []}
          onChange={(chosen) => props.onCountChange?.(Number(chosen))}
        />
      )}
    </FieldGrid>
  );
}
