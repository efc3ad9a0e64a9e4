/*
 * Holds the form for SKU pictures and sends its order on one of two roads, chosen by the model.
 * From each state of the form it derives a draft key and one thing key per pack size, and
 * useImageOrders gets both. A press first runs refuseSkuOrder and then hands the requests to
 * sendNewer or sendOlder. Sending, locking and the state of the button come from that hook.
 */
import { useState } from 'react';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { draftSignature, fileSignature } from '../../core/tasks/draft-keys.ts';
import { thingKey } from '../../core/tasks/store/own-things.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { TaskMediaWaterfall } from '../../tasks/cards/task-media-waterfall.tsx';
import { Button, WorkPage } from '../../ui/index.ts';
import { OrderDock, OrderState } from '../order-parts.tsx';
import { useImageOrders } from '../use-image-orders.ts';
import { skuDefaultResolution } from './sku-choices.ts';
import { SkuFields } from './sku-fields.tsx';
import { SkuMaterials } from './sku-materials.tsx';
import { newerSkuRequests, olderSkuRequests, refuseSkuOrder, type SkuForm, sizesOf } from './sku-orders.ts';
import { skuOrderWords } from './sku-words.ts';

const page = 'sku_image';
const skuPictures = { page, workspace: 'image', capabilityWorkflowId: 'sku_image', task: ' SKU 任务' } as const;

/**
 * One single pack is chosen from the start, so the product is what the submit button still waits
 * for.
 */
const emptyForm: SkuForm = {
  product: undefined,
  references: [],
  referenceMode: 'auto',
  sizes: [1],
  hasCustomSize: false,
  customSize: 1,
  templateId: 'minimal_premium',
  aspectRatio: '1:1',
  model: 'image_gpt',
  resolution: skuDefaultResolution,
};

type SkuImagePageProps = Pick<WorkspacePageProps, 'title' | 'businessMode' | 'apiClient' | 'session'>;

/** One product becomes pictures of several pack sizes, one for each. */
export function SkuImagePage(props: SkuImagePageProps) {
  const { title, businessMode, apiClient, session } = props;
  const [form, setForm] = useState(emptyForm);
  const { model, resolution } = form;
  const isNewer = isOnNewerRoad(model);
  const draftKey = keyOf(form, businessMode);
  // False on the older road, which has neither draft key nor tier.
  const newer = isNewer && { draftKey, tier: resolution };
  const orders = useImageOrders(props, skuPictures, { form }, { things: thingsOf(form, businessMode), newer });
  const { button } = orders;
  const { capability } = orders.workflow;
  // Merges into the latest form and not the one of this render, so two changes in a row don't undo
  // each other.
  const change = orders.changing((changes: Partial<SkuForm>) => setForm((known) => ({ ...known, ...changes })));

  async function submit() {
    // A picture of the form at the moment of the press, so later typing doesn't reach this order.
    const order = { ...form, apiClient, session, businessMode, outputDir: orders.outputDir };
    try {
      // Only the check stands in the try. What goes wrong while sending isn't turned into a
      // refusal here.
      refuseSkuOrder(order, capability);
    } catch (error) {
      return orders.refuse(messageForSeller(error));
    }
    // The newer requests are passed as a function and built when sendNewer calls it. The older
    // ones are built at once.
    if (isNewer) return orders.sendNewer(() => newerSkuRequests(order, draftKey), draftKey);
    return orders.sendOlder({ requests: olderSkuRequests(order), words: skuOrderWords(sizesOf(form).length) });
  }

  return (
    <WorkPage
      title={title}
      status={<OrderState orders={orders} />}
      locked={orders.workflow.isSending}
      fields={
        <>
          <SkuMaterials {...form} onChange={change} />
          <SkuFields form={form} capability={capability} onChange={change} />
        </>
      }
      dock={
        <>
          <OrderDock orders={orders} />
          <Button
            kind="spend"
            size="l"
            wide
            data-testid="sku-submit"
            busy={orders.isBusy && (isNewer ? '正在处理原任务' : '生成中')}
            disabled={!form.product || !button.isOpen}
            title={form.product ? undefined : '请先上传商品图'}
            onClick={() => void submit()}
          >
            {button.isUnfinished ? '继续生成' : !isNewer && orders.shown.taskId ? '重新生成 SKU 图' : '生成 SKU 图'}
          </Button>
          <p className="hint">
            {isNewer ? '点击生成后逐个 SKU 提交，最终消耗以服务端确认为准。' : '最终扣点以服务端确认为准'}
          </p>
        </>
      }
    >
      <TaskMediaWaterfall
        apiClient={apiClient}
        businessMode={businessMode}
        page={page}
        emptyTitle="暂无 SKU 任务"
        emptyDescription="添加商品和规格后开始生成。"
        onRestore={orders.workflow.selectTask}
      />
    </WorkPage>
  );
}

/**
 * A key for the whole draft: changed pictures, sizes, style, ratio or resolution give another one.
 * The known fields are taken out by name, so a field added to SkuForm later lands in others and
 * counts as well. With today's fields others is empty.
 */
function keyOf(form: SkuForm, businessMode: string): string {
  const { product, references, referenceMode, templateId, aspectRatio, resolution, ...rest } = form;
  // The sizes are read together, and only one model has such keys.
  const { sizes, hasCustomSize, customSize, model, ...others } = rest;
  const pictures = [fileSignature(product), references.map(fileSignature)];
  return draftSignature(
    [page, businessMode, ...pictures, referenceMode, sizesOf(form), templateId, aspectRatio, resolution],
    others,
  );
}

/** Each pack size of a product is paid for by itself. */
function thingsOf(form: SkuForm, businessMode: BusinessMode): string[] {
  // Neither model nor resolution goes into these keys, so the same picture at 1K and at 2K counts
  // as one thing. Sizes 1 and 5 give two keys.
  const { product, references, referenceMode, templateId, aspectRatio } = form;
  // The reference mode counts only when there are references. Without them this part is false, and
  // changing the mode leaves the keys as they were.
  const style = [templateId, references.length > 0 && [referenceMode, references.map(fileSignature)]];
  const thingOf = (size: number) => [fileSignature(product), size, style];
  return sizesOf(form).map((size) => thingKey(page, businessMode, thingOf(size), '', aspectRatio));
}
