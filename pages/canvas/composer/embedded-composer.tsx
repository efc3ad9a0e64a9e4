/*
 * Fits the composer of the image pages to a card of the canvas. Its values come from useComposer
 * and the spec options of the model, and its callbacks write each change back to the draft or the
 * prompt of the node, so nothing is kept in this component itself. Fields that only a video needs
 * go into an extra slot. Submitting hands the form and its pictures to the canvas.
 */
import { MultimodalImageComposer } from '../../forms/composer/multimodal-image-composer.tsx';
import { Check, type Choices, Select } from '../../ui/index.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { canvasSpecOptions } from '../settings/spec-options.ts';
import { hasConnectedText } from '../settings/validate-schema-video.ts';
import { useCanvas } from '../workspace/open-canvas.tsx';
import type { CanvasDraftImage } from '../workspace/workspace.ts';
import { withModel, withParam, withResolution } from './composer-form.ts';
import { GenerationSkillMenu } from './generation-skill-menu.tsx';
import { composerReferenceImages } from './reference-images.ts';
import { SchemaFields } from './schema-fields.tsx';
import { type Composer, useComposer } from './use-composer.ts';
import { useUpstreamNodes } from './use-run-refusal.ts';

/**
 * Only 'auto' gets a label of its own; a value such as 16:9 is shown as it is.
 */
const optionsOf = (values: readonly string[]): Choices<string> =>
  values.map((value) => ({ value, label: value === 'auto' ? '自动' : value }));

/** The next generation of a card in the form that the image pages use, for a place that has room for it. */
export function EmbeddedComposer({ node }: { node: CanvasNode }) {
  const canvas = useCanvas();
  const composer = useComposer(node);
  const upstream = useUpstreamNodes(node.id);
  const { form, routes, route, images, refusal, isRecovering, isSubmitting, change } = composer;
  const isVideo = node.type === 'video';
  const kind = isVideo ? '视频' : '图片';
  // Depends on the resolution in the form, so choosing another one can change the ratios on offer.
  const { ratios, resolutions, counts } = canvasSpecOptions(node, route, form.resolution, form.count);
  // Only a model with a field schema can do without a prompt, and only if its required fields
  // don't name it. Connected text lifts the need as well, further down.
  const isPromptOptional = Boolean(route?.field_schema) && !route?.required_fields?.includes('prompt');
  // The key changes with the active run, so the composer is mounted afresh when a run begins or
  // ends, and whatever it held itself is gone. While a run is being recovered, submitting is
  // blocked but the refusal isn't shown as an error. On submission the params of the form are
  // spread last and win over those that the composer sends under the same name.
  return (
    <MultimodalImageComposer
      key={`${canvas.keyOf(node.id)} ${node.active_run}`}
      expansionVariant="canvas"
      toolbarActionSlot={<GenerationSkillMenu kind={kind} disabled={isSubmitting} />}
      title=""
      model={form.model}
      modelOptions={routes.map(({ key, display_name }) => ({ value: key, label: display_name ?? key }))}
      onModelChange={(key) => change(withModel(node, routes, form, key))}
      ratio={form.ratio}
      ratioOptions={optionsOf(ratios)}
      onRatioChange={(ratio) => change({ ...form, ratio })}
      resolution={form.resolution}
      resolutionOptions={optionsOf(resolutions)}
      onResolutionChange={(resolution) => change(withResolution(node, route, form, resolution))}
      format=""
      formatOptions={[{ value: '', label: '由模型决定', disabled: true }]}
      count={form.count}
      countOptions={counts.map((count) => ({ value: String(count), label: `${count} ${isVideo ? '段' : '张'}` }))}
      onCountChange={(count) => change({ ...form, count })}
      parameterLabels={isVideo ? { ratio: '视频比例', count: '生成段数' } : {}}
      extraParameterSlot={isVideo && <VideoFields node={node} composer={composer} />}
      promptValue={composer.prompt}
      onPromptChange={(text) => canvas.setNodePrompt(node.id, text)}
      hasExternalPrompt={isPromptOptional || hasConnectedText(upstream)}
      externalImageRefs={composerReferenceImages(upstream)}
      imagesValue={[...images]}
      onImagesChange={(changed) => canvas.setDraft(node.id, { payload: form, images: changed as CanvasDraftImage[] })}
      maxImages={Number(route?.limits?.max_reference_images ?? route?.limits?.max_image_count ?? 0)}
      showEstimatedPoints={false}
      submitLabel={isRecovering ? '处理中' : `立即生成${kind}`}
      loading={isSubmitting}
      disabled={isSubmitting || routes.length === 0}
      submitDisabled={isRecovering || refusal !== ''}
      error={isRecovering ? '' : refusal}
      onSubmit={({ params, ...submission }, own) =>
        void canvas.submitGeneration(
          node.id,
          { ...submission, params: { ...params, ...form.params } },
          own as CanvasDraftImage[],
        )
      }
    />
  );
}

/**
 * A model with a field schema brings its own fields, which then replace the length and the sound
 * below.
 */
function VideoFields({ node, composer }: { node: CanvasNode; composer: Composer }) {
  const { form, route, change, isSubmitting } = composer;
  if (route?.field_schema) return <SchemaFields node={node} composer={composer} />;
  // The chosen length is looked up among these. A stored 8 shows as no choice when the model
  // offers only 5 and 10, and the form keeps it until another is picked.
  const { durations } = canvasSpecOptions(node, route, form.resolution);
  // The box for sound appears only when the model takes generate_audio. It is ticked for true
  // alone, so a missing value reads as off.
  return (
    <>
      <Select
        label="时长"
        value={durations.find((seconds) => seconds === form.params.duration_seconds)}
        options={durations.map((seconds) => ({ value: seconds, label: `${seconds} 秒` }))}
        disabled={isSubmitting || durations.length === 0}
        onChange={(seconds) => change(withParam(form, 'duration_seconds', seconds))}
      />
      {route?.request_fields?.includes('generate_audio') && (
        <Check
          checked={form.params.generate_audio === true}
          disabled={isSubmitting}
          onChange={(checked) => change(withParam(form, 'generate_audio', checked))}
        >
          生成声音
        </Check>
      )}
    </>
  );
}
