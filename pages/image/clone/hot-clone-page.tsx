/*
 * Shows the clone form and its task list, and sends one order for each reference picture in use.
 * The choices, prompt and pictures are the state; the product, references, draft key and wishes
 * text are worked out from them on each render. useImageOrders receives these and gives back the
 * button state, the output folder and the functions that send. Edits pass through its changing
 * wrapper before they reach the state. On submit the model decides between the newer requests with
 * a draft key and the older tasks.
 */
import { useState } from 'react';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { draftSignature, fileSignature } from '../../core/tasks/draft-keys.ts';
import { thingKey } from '../../core/tasks/store/own-things.ts';
import type { ComposerImage } from '../../forms/composer/composer-image.ts';
import { MultimodalImageComposer } from '../../forms/composer/multimodal-image-composer.tsx';
import { TutorialVideoButton } from '../../forms/tutorial-video-button.tsx';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { TaskMediaWaterfall } from '../../tasks/cards/task-media-waterfall.tsx';
import { Check, Segmented, WorkPage } from '../../ui/index.ts';
import { choiceError } from '../generate/model-choices.ts';
import { OrderDock, OrderState } from '../order-parts.tsx';
import { useImageOrders } from '../use-image-orders.ts';
import {
  type CloneChoices,
  firstChoices,
  materialsOf,
  modelOptions,
  ratioOptions,
  requirementsOf,
  roleForIndex,
  shownTier,
  tierOptions,
  usedReferences,
  withModel,
} from './clone-choices.ts';
import { newerCloneRequests, olderCloneOrder, page } from './clone-orders.ts';
import { cloneOrderWords } from './clone-words.ts';

/**
 * The workspace and the workflow id repeat the workspace and task_type written in both request
 * bodies, so they have to change together.
 */
const clones = { page, workspace: 'poster', capabilityWorkflowId: 'hot_clone_image', task: '复刻任务' } as const;

const modes = [
  { value: 'single', label: '单图复刻' },
  { value: 'multi', label: '多图复刻' },
] as const;

type HotClonePageProps = Pick<WorkspacePageProps, 'title' | 'businessMode' | 'apiClient' | 'session'>;

/** The seller's own product, shown as best-selling pictures show theirs: one picture for each of them. */
export function HotClonePage(props: HotClonePageProps) {
  const { title, businessMode, apiClient, session } = props;
  const [choices, setChoices] = useState(firstChoices);
  const [prompt, setPrompt] = useState('');
  const [images, setImages] = useState<readonly ComposerImage[]>([]);
  // Only one model has a draft key.
  const { model, ratio, tier, mode, keepPose, keepMood, ...others } = choices;
  // The product is undefined until a picture has that role or a second picture exists; the rest
  // are references.
  const { product, references } = materialsOf(images);
  const used = usedReferences(references, choices);
  // One product and three references give 3 in multi mode and 1 in single mode. Before any
  // reference is there it still says 1, so the count option isn't 0.
  const count = Math.max(used.length, 1);
  const isNewer = isOnNewerRoad(model);
  // The older model isn't checked here, so a tier kept from the newer one can't block its button.
  const error = isNewer ? choiceError(model, ratio, tier) : '';
  // Takes in all references, not just the used ones: adding a picture changes the draft key even
  // in single mode.
  const pictures = [fileSignature(product), references.map(fileSignature)];
  const values = [page, businessMode, ...pictures, mode, ratio, tier, keepPose, keepMood, prompt.trim()];
  // The six named choices are the whole of CloneChoices today, so others is empty. A field added
  // later lands in it and reaches the signature without being listed above.
  const draftKey = draftSignature(values, others);
  const requirements = requirementsOf(prompt, choices);
  // Identifies one clone by its product, reference, wishes and ratio. The tier isn't part of it,
  // so the same pair at 1K and at a higher tier has the same key.
  const thingOf = (reference: File) =>
    thingKey(page, businessMode, [product, reference].map(fileSignature), requirements, ratio);
  const form = { choices, prompt, images };
  const order = { things: used.map(thingOf), newer: isNewer && { draftKey, tier } };
  const orders = useImageOrders(props, clones, form, order);
  const { changing, outputDir, button } = orders;
  const { capability } = orders.workflow;
  // Lays the changes over the choices of this render, so the fields that aren't named stay. A
  // change of model goes through withModel instead, because the ratio may have to change with it.
  const change = changing((changes: Partial<CloneChoices>) => setChoices({ ...choices, ...changes }));

  async function submit() {
    // Both checks are needed. A lone picture with the reference role passes this one and stops at
    // the next for want of a product; a lone picture with the product role stops here.
    if (references.length === 0) return orders.refuse('请先上传想参考的爆款图片');
    if (!product) return orders.refuse('请先上传你自己的商品或服装图片');
    // Passes the references in use, so single mode orders one clone even when more pictures are
    // loaded.
    const wishes = { title, product, references: used, ratio, tier, requirements };
    const order = { apiClient, session, businessMode, outputDir, ...wishes };
    // Handed over as a function, so uploading starts when sendNewer calls it. The older order
    // below is built at once, but its bodies upload later.
    if (isNewer) return orders.sendNewer(() => newerCloneRequests(order, draftKey), draftKey);
    return orders.sendOlder({ ...olderCloneOrder(order), words: cloneOrderWords(count) });
  }

  return (
    <WorkPage
      title={title}
      note="第一张为爆款参考图，第二张为自有商品图，后续图片继续作为参考图。"
      status={<OrderState orders={orders} />}
      actions={<TutorialVideoButton page={page} />}
      settings={
        <MultimodalImageComposer
          title="爆款参考控制台"
          uploadLabel="上传参考/商品图"
          uploadNote="第1张参考图，第2张自有商品图"
          imageRoleForIndex={roleForIndex}
          promptPlaceholder="描述希望保留的构图、氛围、姿势或商品展示重点。发布前请人工确认合规。"
          onPromptChange={changing(setPrompt)}
          onImagesChange={changing(setImages)}
          parameterLabels={{ format: '格式', count: '张数' }}
          model={model}
          modelOptions={modelOptions(capability)}
          onModelChange={changing((model: string) => setChoices(withModel(choices, model)))}
          ratio={ratio}
          ratioOptions={ratioOptions(choices, capability)}
          onRatioChange={(chosen) => change({ ratio: chosen })}
          resolution={shownTier(choices)}
          resolutionOptions={tierOptions(choices, capability)}
          onResolutionChange={(chosen) => isNewer && change({ tier: chosen })}
          format="JPEG"
          formatOptions={['JPEG']}
          count={count}
          countOptions={[{ value: String(count), label: `${count} 张` }]}
          extraParameterSlot={
            <>
              <Segmented
                label="复刻模式"
                value={mode}
                options={modes}
                onChange={(chosen) => change({ mode: chosen })}
              />
              <Check checked={keepPose} onChange={(kept) => change({ keepPose: kept })}>
                保留姿势
              </Check>
              <Check checked={keepMood} onChange={(kept) => change({ keepMood: kept })}>
                保留氛围
              </Check>
              <p className="hint">自动避开品牌水印，发布前人工确认</p>
            </>
          }
          showEstimatedPoints={false}
          toolbarActionSlot={<OrderDock orders={orders} saveLabel="保存原任务结果" />}
          footerSlot={<p className="hint">{isNewer ? newerNote(capability) : '扣点以实际结算为准'}</p>}
          submitLabel={button.isUnfinished ? '继续生成' : '开始生成'}
          disabled={!session?.access_token}
          loading={orders.isBusy}
          submitDisabled={!button.isOpen || error !== ''}
          error={error}
          onSubmit={() => void submit()}
        />
      }
    >
      <TaskMediaWaterfall
        apiClient={apiClient}
        businessMode={businessMode}
        page={page}
        emptyTitle="暂无爆款复刻任务"
        emptyDescription="添加参考图和商品图后开始生成。"
        onRestore={orders.workflow.selectTask}
      />
    </WorkPage>
  );
}

/**
 * An open model gets its message plus the remark on costs; a closed one gets the message alone, as
 * there is nothing to charge.
 */
const newerNote = ({ available, message }: { available: boolean; message: string }) =>
  available ? `${message}，点击生成后自动核算费用并提交；最终扣点以服务端为准。` : message;
