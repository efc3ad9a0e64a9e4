/*
 * Assembles the form of a workspace from its draft, the chosen models and, for mother images, the
 * status that the service reports. The outer component listens for applied templates and builds a
 * key; a new key mounts the inner form again, which makes it read the draft afresh. The inner form
 * keeps the selections in state, works out ratio, tier and duration from them, and gives the same
 * result to the size fields and the price label. Typed texts stay out of that state, since their
 * inputs are bound to the draft.
 */
import { useEffect, useState } from 'react';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { type FormParams, paramValue, productPromptModeFromParams } from '../../core/base/form-values.ts';
import { crossLanguageOptions, crossPlatforms } from '../../core/base/option-lists.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import type { TaskRuntime } from '../../core/tasks/run-steps.ts';
import { Button, Message } from '../../ui/index.ts';
import { DraftBoundInput } from '../draft-bound-field.tsx';
import { loadFormDraft, saveFormDraftField } from '../form-drafts.ts';
import { SubmitActionButton } from '../submit-action-button.tsx';
import { type AppliedTemplate, templateAppliedEventName } from '../templates/apply-template.ts';
import { WorkspaceForm, type WorkspaceFormProps } from '../workspace-form.tsx';
import { chosenSizes, ratioFieldOf, resolutionFieldOf } from './chosen-sizes.ts';
import { type MotherImageStatus, motherImageProblem } from './mother-image.ts';
import { FormSelect, type PromptForm } from './prompt-form.tsx';
import { PromptTexts, productModeField } from './prompt-texts.tsx';
import { RatioField, ResolutionField, VideoSettings } from './size-fields.tsx';
import { type PricedForm, useSubmitLabel } from './use-submit-label.ts';

export interface PromptFieldsPanelProps extends PricedForm, WorkspaceFormProps {
  /**
   * In this panel it only feeds the key, so another count begins the form anew.
   */
  detailCount: number;
  runtime: TaskRuntime;
  /** Only on the newer road. */
  gpt25Status?: MotherImageStatus;
}

/** The form of a generation workspace. It begins anew, from the draft, with another model and with an applied template. */
export function PromptFieldsPanel(props: PromptFieldsPanelProps) {
  const { page, businessMode, detailCount, imageModel, videoModel } = props;
  // The number itself means nothing; it is there to make the key differ after each matching
  // template.
  const [applied, setApplied] = useState(0);

  // The handler compares with the page and market it closed over, so it is subscribed again when
  // they change, and the cleanup drops the old one.
  useEffect(() => {
    const follow = (event: Event) => {
      const { detail } = event as CustomEvent<AppliedTemplate>;
      if (detail.page === page && detail.businessMode === businessMode) setApplied((count) => count + 1);
    };
    window.addEventListener(templateAppliedEventName, follow);
    return () => window.removeEventListener(templateAppliedEventName, follow);
  }, [page, businessMode]);

  // The selections are read from the draft once per mount, so the form has to be replaced, not
  // just rendered again. Applying a first template changes the end of the key from 0 to 1.
  // gpt25Status is left out of it, so a new tier or price keeps the selections.
  return <OpenForm key={[page, businessMode, detailCount, imageModel, videoModel, applied].join(' ')} {...props} />;
}

function OpenForm(props: PromptFieldsPanelProps) {
  const { page, businessMode, imageModel, videoModel, runtime, gpt25Status: status } = props;
  const isFast = page === 'product' && imageModel === 'image_gpt_fast';
  // Passed as a function so that the draft is read, and corrected for the fast model, on mount and
  // not on every render.
  const [choices, setChoices] = useState(() => startChoices(page, businessMode, isFast));
  // Builds on the latest choices, so two changes in a row don't undo each other.
  const choose = (name: string, value: string) => setChoices((known) => ({ ...known, [name]: value }));
  const form: PromptForm = { page, businessMode, choices, choose };
  const sizes = chosenSizes(form, imageModel, videoModel);
  // A hook has to run on every render, so the label is worked out even where the mother image
  // button shows the one from the status.
  const submitLabel = useSubmitLabel(props, sizes);
  // These two pages keep the ordinary submit button even with a model of the newer road.
  const isMotherImage = isOnNewerRoad(imageModel) && page !== 'buyer_show' && page !== 'video';
  const sizeFields = { form, imageModel, status, ...sizes };

  // Only the ratio comes from the form here; the tier is the one in status, not sizes.resolution.
  const button = isMotherImage ? (
    <MotherImageSubmit status={status} problem={motherImageProblem(status, sizes.ratio)} />
  ) : (
    <SubmitActionButton label={submitLabel} runtime={runtime} />
  );

  return (
    <WorkspaceForm {...props} button={button}>
      {businessMode === 'crossBorder' && page !== 'buyer_show' && <MarketFields form={form} />}
      <PromptTexts form={form} isFast={isFast} />
      {page !== 'poster' && <ResolutionField {...sizeFields} />}
      <RatioField {...sizeFields} />
      {page === 'poster' && <ResolutionField {...sizeFields} />}
      {page === 'video' && <VideoSettings form={form} videoModel={videoModel} />}
      {page === 'buyer_show' && (
        <p className="hint">
          系统会参考买家秀参考图的姿势、场景、构图和光线，再把商品图中的商品自然融入真人生活场景；生成结果会整理为 4
          张买家秀方案。
        </p>
      )}
    </WorkspaceForm>
  );
}

/** What the selections showed last. A template may name ratio and tier as another form of the page does. */
function startChoices(page: string, businessMode: BusinessMode, isFast: boolean): FormParams {
  const { params } = loadFormDraft(page, businessMode);
  // Params are spread last, so a value under the page's own field name wins, and the one looked up
  // by the bare label counts only where the draft has no such entry.
  const choices: FormParams = {
    [ratioFieldOf(page)]: paramValue(params, '输出比例'),
    [resolutionFieldOf(page)]: paramValue(params, '分辨率'),
    ...params,
  };
  // The fast model can't work without a prompt.
  if (isFast && productPromptModeFromParams(params) === 'auto') {
    // State and draft change together, so that a later mount doesn't find the automatic mode
    // again.
    choices[productModeField] = '综合填写';
    saveFormDraftField(page, businessMode, productModeField, '综合填写');
  }
  return choices;
}

/**
 * The two selections go through the form's choices, while the custom language is typed and so
 * bound to the draft directly.
 */
function MarketFields({ form }: { form: PromptForm }) {
  return (
    <>
      <FormSelect
        form={form}
        name="param_cross_platform_目标平台"
        label="目标平台"
        options={crossPlatforms}
        start="Amazon"
      />
      <FormSelect
        form={form}
        name="param_cross_language_目标语言"
        label="目标语言"
        options={crossLanguageOptions}
        start="English"
      />
      <DraftBoundInput
        page={form.page}
        businessMode={form.businessMode}
        name="param_cross_custom_language_自定义语言"
        label="自定义语言"
        placeholder="可选，例：Arabic、泰语、葡萄牙语"
      />
    </>
  );
}

/**
 * A problem takes the place of the service's message and blocks the button. Without a status
 * motherImageProblem gives a reason as well, and the button reads 暂不可用.
 */
function MotherImageSubmit({ status, problem }: { status: MotherImageStatus | undefined; problem: string }) {
  const note = problem || status?.message;
  return (
    <>
      <Message tone={problem ? 'danger' : undefined} bare>
        {note}
      </Message>
      <Button type="submit" kind="spend" size="l" wide disabled={!status || status.disabled || problem !== ''}>
        {status?.submitLabel || '暂不可用'}
      </Button>
    </>
  );
}
