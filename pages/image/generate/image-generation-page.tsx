/*
 * Shows the form for generating images from a prompt and optional reference pictures, with the
 * state of the current task and the task list. The page keeps the form contents, while usePageWork
 * supplies the view of running work and the actions that send, save, cancel and restore. A
 * signature of the contents links the form to earlier requests: those that match it are offered to
 * go on with, and others are listed as belonging to other forms. Edits to the form tell work
 * first, then change the state. The small components at the end only display parts of the view.
 */
import { type ComponentProps, useState } from 'react';
import { publicText } from '../../core/api/error-texts/customer-message.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { isUnsent, type PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import { mostOrderedPictures } from '../../core/tasks/saving/reply-images.ts';
import { thingsOfPress } from '../../core/tasks/store/own-things.ts';
import type { ComposerImage } from '../../forms/composer/composer-image.ts';
import { MultimodalImageComposer } from '../../forms/composer/multimodal-image-composer.tsx';
import { OutputFolderRow } from '../../forms/fields/output-folder-row.tsx';
import { tierOption } from '../../forms/fields/tier-and-ratio.ts';
import { OwnThingsLine } from '../../forms/own-things-line.tsx';
import { PendingRequests } from '../../forms/pending-requests.tsx';
import { PriceText } from '../../forms/price-text.tsx';
import { useNotice } from '../../forms/use-notice.ts';
import { useToolOutputDir } from '../../forms/use-tool-output-dir.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { taskCardState } from '../../tasks/cards/card-state.ts';
import { TaskMediaWaterfall } from '../../tasks/cards/task-media-waterfall.tsx';
import { Badge, Button, Message, WorkMessage, WorkPage } from '../../ui/index.ts';
import { leftOfOtherForms } from '../left-of-other-forms.ts';
import {
  choiceError,
  choiceForModel,
  firstChoice,
  isOpen,
  type ModelChoice,
  modelIdForComposerFamily,
  modelOptions,
  priceNote,
  ratioOptions,
  tierOptions,
} from './model-choices.ts';
import { formSignature, leftOfForm } from './newer-run.ts';
import { isBusy } from './page-work.ts';
import { type PageWorkView, pageId } from './page-work-base.ts';
import { thingOf } from './task-records.ts';
import { usePageWork } from './use-page-work.ts';

const format = 'JPEG';
/**
 * Each format is disabled, the current one too, so the list informs without offering a choice. The
 * value sent stays the constant above.
 */
const formats = [format, 'PNG', 'WEBP'].map((value) => ({
  value,
  label: value,
  disabled: true,
  title: '暂不支持选择输出格式',
}));

/**
 * The limit comes from the saving code, so the form can't offer more pictures than a reply may
 * bring. Index 0 becomes the value '1' with the label 1 张.
 */
const imageCountChoices = Array.from({ length: mostOrderedPictures }, (_, index) => ({
  value: String(index + 1),
  label: `${index + 1} 张`,
}));

type ImageGenerationPageProps = Pick<WorkspacePageProps, 'title' | 'businessMode' | 'apiClient' | 'session'>;

/** A prompt and up to nine reference images become one to ten images, saved into the seller's folder. */
export function ImageGenerationPage({ title, businessMode, apiClient, session }: ImageGenerationPageProps) {
  const [outputDir, chooseOutputDir] = useToolOutputDir(pageId, { apiClient, businessMode });
  const { work, view } = usePageWork({ apiClient, session, businessMode, outputDir });
  const [choice, setChoice] = useState(firstChoice);
  // Must lie within the choices above, which start at 1.
  const [count, setCount] = useState(4);
  const [prompt, setPrompt] = useState('');
  const [images, setImages] = useState<ComposerImage[]>([]);
  useNotice({ choice, count, prompt, images, outputDir }, work.notice);
  const { capability, current } = view;
  const { pending } = view.workflow;
  const model = modelIdForComposerFamily(choice.family);
  const error = choiceError(model, choice.ratio, choice.tier);

  // Wraps a setter so that work hears of the edit before the state changes. A form field wired
  // straight to its setter would bypass that notice.
  const changing =
    <Value,>(change: (value: Value) => void) =>
    (value: Value) => {
      work.formChanged();
      change(value);
    };
  // Merges a partial change into the present choice. The model has its own path through
  // choiceForModel, since the other fields may not fit the new model.
  const changeChoice = changing((changes: Partial<ModelChoice>) => setChoice({ ...choice, ...changes }));
  const parameters = { model, ratio: choice.ratio, resolution: choice.tier, format, count };
  const contents = { form: { prompt, ...parameters }, images };
  // Computed from the same contents as the key in own below, so both describe the form as it
  // stands now.
  const draftKey = formSignature(contents);
  const busy = isBusy(view);
  // While work is under way nothing counts as left, so requests being sent just now aren't offered
  // a second time.
  const left = busy ? [] : leftOfForm(pending, draftKey);
  // A subset of left. It turns the button into 继续生成 and sets the number in the price note: with 4
  // chosen and 2 unsent the note is for 2, and with none unsent it falls back to 4.
  const unsent = left.filter(isUnsent);
  const own = { things: thingsOfPress(unsent, [thingOf(contents, businessMode)]), drawn: '图片' } as const;

  // The button has two separate locks. An error in the choice blocks it in any case, but a choice
  // that isn't open blocks it only when nothing is left over, so matching requests can still be
  // continued after the model or tier has closed.
  return (
    <WorkPage
      title={title}
      status={<CurrentState current={current} />}
      settings={
        <MultimodalImageComposer
          title={title}
          imageReorderable
          promptValue={prompt}
          onPromptChange={changing(setPrompt)}
          onImagesChange={changing(setImages)}
          model={model}
          modelOptions={modelOptions(capability)}
          onModelChange={changing((chosen: string) => setChoice(choiceForModel(choice, chosen)))}
          ratio={choice.ratio}
          ratioOptions={ratioOptions(choice, capability)}
          onRatioChange={(ratio) => changeChoice({ ratio })}
          resolution={choice.tier}
          resolutionOptions={tierOptions(choice, capability)}
          onResolutionChange={(tier) => changeChoice({ tier })}
          format={format}
          formatOptions={formats}
          count={count}
          countOptions={imageCountChoices}
          onCountChange={changing(setCount)}
          showEstimatedPoints={false}
          submitLabel={unsent.length > 0 ? '继续生成' : '立即生成图片'}
          disabled={!session?.access_token}
          loading={busy}
          submitDisabled={error !== '' || (!isOpen(choice, capability) && left.length === 0)}
          error={error}
          extraParameterSlot={
            isOnNewerRoad(model) && <TierNotes tier={choice.tier} capability={capability} left={left} />
          }
          toolbarActionSlot={
            <>
              <Progress
                view={view}
                ofOtherForms={leftOfOtherForms(pending, draftKey, own, work.sendUnsent)}
                onCancel={work.cancelUnsubmittedRequests}
              />
              <OutputFolderRow folder={outputDir} chooseLabel="选择图片保存位置" onChoose={chooseOutputDir}>
                <SaveButton view={view} onSave={work.saveCurrent} />
              </OutputFolderRow>
              <OwnThingsLine {...own} />
            </>
          }
          footerSlot={
            <p className="hint">
              <PriceText>{priceNote(choice, unsent.length || count)}</PriceText>
            </p>
          }
          onSubmit={(form, pictures) => void work.submitImageRequest({ form, images: pictures })}
        />
      }
    >
      <TaskMediaWaterfall
        apiClient={apiClient}
        businessMode={businessMode}
        page={pageId}
        emptyTitle="暂无图片生成任务"
        emptyDescription="填写描述后生成，结果会显示在这里。"
        onRestore={work.restore}
      />
    </WorkPage>
  );
}

function CurrentState({ current }: Pick<PageWorkView, 'current'>) {
  // Undefined before there is a current task; the badge then shows 'none' with 等待提交.
  const state = current && taskCardState(current);
  return (
    <span role="status" aria-label="图片任务状态">
      <Badge state={state?.badge ?? 'none'}>{state?.statusText ?? '等待提交'}</Badge>
    </span>
  );
}

function SaveButton({ view, onSave }: { view: PageWorkView; onSave: () => void }) {
  const { current, savingIds } = view;
  // Looks for the current task alone, so saving another task doesn't make this button busy. It is
  // also disabled while the current task has no result images, whether the list is absent or
  // empty.
  const isSaving = current !== undefined && savingIds.includes(current.id);
  return (
    <Button size="xs" busy={isSaving && '保存中'} disabled={!current?.resultImages?.length} onClick={onSave}>
      保存结果
    </Button>
  );
}

/**
 * Here left holds the requests that match the present form, not those of other forms.
 */
type TierNotesProps = Pick<PageWorkView, 'capability'> & { tier: string; left: readonly PendingImageRequest[] };

/** On the newer road: why the tier is closed, and what of the form the service hasn't taken yet. */
function TierNotes({ tier, capability, left }: TierNotesProps) {
  // Stays undefined when the tier isn't among the options or has no reason against it, and then no
  // warning appears.
  const reason = tierOption(capability, tier)?.disabledReason;
  // Joins the three size fields into one text for each request. The Set below drops repeats, so
  // four requests of the same size show a single entry.
  const sizes = left.map(({ regenerateRequest: { payload } }) =>
    [payload.resolution, payload.aspect_ratio, payload.aspectRatio].join(' · '),
  );
  return (
    <>
      {!capability.available && <Message tone="warning">{capability.message}</Message>}
      {reason && <Message tone="warning">{reason}</Message>}
      {sizes.length > 0 && <Message>{`生成档位：${[...new Set(sizes)].join('；')}`}</Message>}
    </>
  );
}

/**
 * Borrows its action types from PendingRequests, so a change to those props is checked here as
 * well.
 */
type ProgressProps = Pick<ComponentProps<typeof PendingRequests>, 'ofOtherForms' | 'onCancel'> & {
  view: PageWorkView;
};

/** Stands above the main button, which so keeps its place. */
function Progress({ view: { workflow, message, hasFailed }, ...actions }: ProgressProps) {
  // The actions go on to PendingRequests untouched. The message passes through publicText before
  // it is shown, so a raw text from work shouldn't be rendered here directly.
  return (
    <>
      <PendingRequests
        requests={workflow.pending}
        busy={workflow.busy}
        underWay={(count) => `${count} 个任务处理中，结果会自动更新`}
        {...actions}
      />
      <WorkMessage message={publicText(message)} hasFailed={hasFailed} />
    </>
  );
}
