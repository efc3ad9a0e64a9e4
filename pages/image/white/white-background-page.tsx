/*
 * Draws the page that orders white-background pictures, and turns its form into requests on one of
 * two roads that the chosen model decides. Photos, wishes, model and size live in React state.
 * Each render derives a draft key and one key for each photo from them, and `useImageOrders`
 * answers with what the button may do. A press checks login and photos, then hands a request
 * builder to `sendNewer` or finished older tasks to `sendOlder`. Form fields report through
 * `changing`, which first invalidates the current quote, so a quote doesn't outlive the form it
 * was made for.
 */
import { useState } from 'react';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { imageModelDisplayName, imageModelResolutionOptions } from '../../core/contracts/image-models/catalogue.ts';
import { normalizeImageModelSelection } from '../../core/contracts/image-models/selection.ts';
import { draftSignature, fileSignature } from '../../core/tasks/draft-keys.ts';
import { thingKey } from '../../core/tasks/store/own-things.ts';
import { DraftBoundTextarea } from '../../forms/draft-bound-field.tsx';
import { capabilityTierOptions, tierOption } from '../../forms/fields/tier-and-ratio.ts';
import { draftFieldValue } from '../../forms/form-drafts.ts';
import { UploadBox } from '../../forms/pickers/upload-box.tsx';
import { PriceText } from '../../forms/price-text.tsx';
import { TutorialVideoButton } from '../../forms/tutorial-video-button.tsx';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { taskCardState } from '../../tasks/cards/card-state.ts';
import { TaskMediaWaterfall } from '../../tasks/cards/task-media-waterfall.tsx';
import { Button, FieldGrid, SectionHead, Segmented, Select, Tag, WorkPage } from '../../ui/index.ts';
import { ModelSelect } from '../model-select.tsx';
import { OrderDock, OrderState } from '../order-parts.tsx';
import { useImageOrders } from '../use-image-orders.ts';
import { priceOfPicture } from './price-of-picture.ts';
import { hasFixedTier, whiteUploadConcurrency } from './white-background.ts';
import s from './white-background-page.module.css';
import { newerWhiteRequests, olderWhiteRequests, type WhiteForm } from './white-requests.ts';
import { whiteOrderWords } from './white-words.ts';

const page = 'white';
const whites = { page, workspace: 'white_bg', capabilityWorkflowId: 'white_bg', task: '白底图任务' } as const;
/**
 * The textarea is bound to the draft under this name and the first state is read by it, so both
 * have to use the same one.
 */
const wishesField = 'product_type';
const qualities = ['纯白背景', '主体完整', '保留材质', '适合上架平台'];

/** What the wall shows. */
const segments = {
  // The keys are also the labels of the switch, and outside 全部 they become part of the empty
  // title, as in 暂无失败的任务. Renaming one changes all of these, and the comparisons with 全部 have to
  // follow.
  全部: () => true,
  已完成: (task: StoredGenerationTask) => taskCardState(task).completed,
  失败: (task: StoredGenerationTask) => taskCardState(task).failed,
};
type Segment = keyof typeof segments;
const segmentNames = Object.keys(segments) as Segment[];

type WhiteBackgroundPageProps = Pick<WorkspacePageProps, 'title' | 'businessMode' | 'apiClient' | 'session'>;

/** Photos of products come back on pure white, one picture for each. */
export function WhiteBackgroundPage(props: WhiteBackgroundPageProps) {
  const { title, businessMode, apiClient, session } = props;
  const [photos, setPhotos] = useState<readonly File[]>([]);
  // Read once, when the page is first mounted. After that the textarea reports each change, and
  // this state is what requests and keys are made from.
  const [requirements, setRequirements] = useState(() => draftFieldValue(page, businessMode, wishesField));
  // Model and size sit in one state because a change of model may have to change the size too, and
  // no render may see the new model with the old size.
  const [{ model, tier }, setChoice] = useState({ model: 'image_nanoBanana2', tier: '2K' });
  const [segment, setSegment] = useState<Segment>('全部');
  const form = { photos, requirements, model, tier };
  const isNewer = isOnNewerRoad(model);
  const draftKey = keyOf(form, businessMode);
  // In the order of the photos, since `useImageOrders` gives a request its key by place: the
  // second request gets the second key.
  const things = photos.map((photo) => thingKey(page, businessMode, fileSignature(photo), requirements));
  // On the older road `newer` is false. The button is then open whatever the form holds, and
  // `submitWhiteBatch` does the refusing.
  const orders = useImageOrders(props, whites, form, { things, newer: isNewer && { draftKey, tier } });
  const { changing, outputDir, button } = orders;
  const { capability } = orders.workflow;
  const canPress = button.isOpen && !orders.isBusy;
  // How many pictures the next press would order, for the price line. With five photos of which
  // two requests never left, it is 2; while the button is closed or busy it is 0, and the line
  // then names no count.
  const count = canPress ? (button.isUnfinished ? button.rest : photos).length : 0;

  // Chooses a size that the new model can take, then sets both together.
  function changeWhiteModel(chosen: string) {
    // A model with one size forces 2K. The earlier size isn't remembered, so going from 4K to such
    // a model and on to another one starts again from 2K.
    const wanted = hasFixedTier(chosen) ? '2K' : tier;
    const { resolution } = normalizeImageModelSelection(chosen, { ratio: '1:1', resolution: wanted });
    // A size that the capability doesn't list gives undefined here and counts as closed, just like
    // a disabled one. Older models skip this check, as the capability speaks for the newer road.
    const isClosed = isOnNewerRoad(chosen) && tierOption(capability, resolution)?.disabled !== false;
    const firstOpen = capability.resolutionOptions.find(({ disabled }) => !disabled)?.value;
    // The first open size replaces a closed one. If none is open, the normalized size stays and
    // the button's own check of the size keeps it shut.
    setChoice({ model: chosen, tier: (isClosed && firstOpen) || resolution });
  }

  async function submitWhiteBatch() {
    // Taken from the render in which the button was pressed, so edits made during the upload don't
    // reach this order.
    const order = { ...form, apiClient, session, businessMode, outputDir };
    if (!session?.access_token) return orders.refuse('请先登录账号后再提交任务');
    if (photos.length === 0) return orders.refuse('请先上传商品图');
    // Passed as a function, not called here: `sendNewer` runs it inside the workflow's quote step
    // and shows the upload message around it.
    if (isNewer) return orders.sendNewer(() => newerWhiteRequests(order, draftKey), draftKey);
    const words = whiteOrderWords(photos.length);
    // These tasks are built at once but upload nothing yet. The missing folder is refused in
    // `sendOlder`, before any of them starts.
    return orders.sendOlder({ requests: olderWhiteRequests(order), atOnce: whiteUploadConcurrency, words });
  }

  return (
    <WorkPage
      title={title}
      status={<OrderState orders={orders} />}
      locked={orders.workflow.isSending}
      actions={
        <>
          <TutorialVideoButton page={page} />
          <Segmented aria-label="显示的任务" value={segment} options={segmentNames} onChange={setSegment} />
        </>
      }
      fields={
        <>
          <SectionHead title="上传素材" />
          <UploadBox
            label="批量上传商品图"
            multiple
            note="支持多选 JPG / PNG / WEBP"
            files={photos}
            onFilesSelected={changing(setPhotos)}
          />
          <SectionHead title="提示词与生成要求" />
          <DraftBoundTextarea
            page={page}
            businessMode={businessMode}
            name={wishesField}
            aria-label="提示词与生成要求"
            placeholder="填写商品类型或补充要求，例如：保温杯、连衣裙、护肤品，主体完整居中，白底干净。"
            rows={5}
            onChange={changing(setRequirements)}
          />
          <p className={s.qualities}>
            {qualities.map((quality) => (
              <Tag key={quality}>{quality}</Tag>
            ))}
          </p>
          <SectionHead title="参数与输出" />
          <ModelSelect model={model} capability={capability} onChange={changing(changeWhiteModel)} />
          <FieldGrid>
            <Select label="输出比例" value="1:1" options={['1:1']} onChange={() => undefined} />
            <Select
              label="清晰度"
              value={tier}
              options={isNewer ? capabilityTierOptions(capability) : imageModelResolutionOptions(model)}
              disabled={hasFixedTier(model)}
              onChange={changing((chosen: string) => setChoice({ model, tier: chosen }))}
            />
          </FieldGrid>
        </>
      }
      dock={
        <>
          <OrderDock orders={orders} />
          <Button
            kind="spend"
            size="l"
            wide
            busy={orders.isBusy && '正在提交'}
            disabled={!button.isOpen}
            onClick={() => void submitWhiteBatch()}
          >
            {button.isUnfinished ? '继续生成' : '开始生成'}
          </Button>
          <p className="hint">
            {/* The photos are out of sight by then. */}
            <PriceText>{`${count > 1 ? `${count} 张，` : ''}${noteOn(model, tier)}`}</PriceText>
          </p>
        </>
      }
    >
      <TaskMediaWaterfall
        apiClient={apiClient}
        businessMode={businessMode}
        page={page}
        shows={segments[segment]}
        emptyTitle={segment === '全部' ? '暂无白底图任务' : `暂无${segment}的任务`}
        emptyDescription="上传商品图后开始生成。"
        onRestore={orders.workflow.selectTask}
      />
    </WorkPage>
  );
}

/**
 * The order of the checks matters: the newer road is asked first, and only older models with a
 * choice of size get a points estimate. What falls through has the fixed 2K.
 */
function noteOn(model: string, tier: string): string {
  if (isOnNewerRoad(model)) return '点击生成后逐张提交，最终消耗以服务端确认为准。';
  if (!hasFixedTier(model)) return priceOfPicture(model, tier);
  return `${imageModelDisplayName(model)} 白底图固定 2K、1:1；实际扣点以服务端回执为准。`;
}

/** Only one model has such keys. */
function keyOf({ photos, requirements, tier, model, ...others }: WhiteForm, businessMode: string): string {
  // Wishes are trimmed here as they are in the prompt, so a trailing space doesn't make a new
  // draft. The model is taken out on purpose of the rest; a field added to `WhiteForm` later would
  // land in `others` and count towards the key by itself.
  return draftSignature([page, businessMode, photos.map(fileSignature), requirements.trim(), tier], others);
}
