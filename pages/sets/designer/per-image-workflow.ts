import { serverBusinessMode } from '../../core/base/business-mode.ts';
import type { StoredGenerationTask, TaskDetails } from '../../core/base/stored-generation-task.ts';
import {
  buildGenerationV2Body,
  type GenerationV2Body,
} from '../../core/contracts/generation-v2/request/canonical-body.ts';
import {
  cancelledRequest,
  isUnsent,
  type PendingImageRequest,
  unsentOfDraft,
} from '../../core/tasks/image-requests/pending-request.ts';
import { createImageWorkflow } from '../../core/tasks/image-requests/workflow-controller.ts';
import { newPendingRequest } from '../../core/tasks/ledger-record.ts';
import { createVoice, isToldHereAlone } from '../../core/tasks/notice.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import { type DesignerBase, pageId } from './designer-base.ts';
import { imageReferences, promptByPlace } from './image-references.ts';
import type { SetPromptItem } from './image-types.ts';
import { commonFields, imageFields, rowOf, type SetOrder, setOfLeftImage, setRecord } from './set-records.ts';
import type { SetView } from './set-view.ts';

const checkingText = '逐张校验费用并提交';

/**
 * Sets on the newer road: one request for each image, through the shared workflow. That may still refuse them after
 * they were built, so the page changes, and the set has its record, only once the images have theirs.
 */
export function createPerImageWorkflow(base: DesignerBase, view: SetView) {
  const { account, apiClient, businessMode } = base;
  /** By id: sets whose images aren't written down yet. */
  const prepared = new Map<string, StoredGenerationTask>();

  const voice = createVoice(base.tasks);
  const settings = {
    apiClient,
    businessMode,
    pendingWorkflow: { page: pageId, workspace: 'poster' },
    capabilityWorkflowId: 'poster',
    // Requests are built from the page as it was at the press: what changes later belongs to the next set.
    draftRevisionRef: { current: 0 },
    keepsUnsent: true,
    notice: { requests: voice },
    onEvent({ task: { generationBatchId: setId } }: { task: PendingImageRequest }): void {
      const set = prepared.get(setId);
      prepared.delete(setId);
      if (!set) return;
      base.tasks.upsertGenerationTask(set);
      view.show(setId);
    },
  };
  const options = () => ({ ...settings, session: base.session() });
  const workflow = createImageWorkflow({ account, settings, options, parts: base });
  const { beginQuote, recoverPending, giveUp } = workflow.operations;

  workflow.subscribe(() => base.set({ perImageWorkflow: workflow.view() }));

  async function build(order: SetOrder, key: TaskDetails): Promise<PendingImageRequest[]> {
    const id = makeClientRequestId('ecommerce-set-gpt25', base.session());
    const common = commonFields(base, order);
    const first = { status: '准备生成', progress: 10 } as const;
    const requests = order.rows.map((row, place) => {
      const fields = imageFields(base, order, id, place);
      const details = { ...fields.details, ...key };
      const own = { ...common, ...first, ...fields, details, message: '正在校验单张图片费用' };
      return newPendingRequest(bodyOf(order, row, fields.id), own);
    });
    replaceUnsent(requests, key.ecommerceRegenerationKey);
    prepared.set(id, setRecord(base, order, id, { ...first, message: '正在校验逐张生成费用' }, common));
    return requests;
  }

  /** What an earlier press has left unsent isn't sent beside a new request for the same image. */
  function replaceUnsent(requests: readonly PendingImageRequest[], regenerationKey: string | undefined): void {
    /** Several rows may have the same prompt. */
    const imageAsked = (request: PendingImageRequest) => [request.details?.orderedThing, rowOf(request)].join();
    const images = new Set(requests.map(imageAsked));
    // The workflow itself goes on with the last request for an image that is made anew.
    const isOwn = ({ details }: PendingImageRequest) =>
      regenerationKey !== undefined && details?.ecommerceRegenerationKey === regenerationKey;
    const isReplaced = (request: PendingImageRequest) =>
      isUnsent(request) && images.has(imageAsked(request)) && !isOwn(request);
    const replaced = workflow.view().pending.filter(isReplaced);
    if (replaced.length === 0) return;
    giveUp(replaced.map(({ id }) => id));
    base.tasks.upsertGenerationTasks(replaced.map((request) => ({ ...request, ...cancelledRequest })));
  }

  function bodyOf({ state }: SetOrder, row: SetPromptItem, id: string): GenerationV2Body {
    const body = {
      model: 'image_gpt_2_5',
      business_mode: serverBusinessMode(businessMode),
      workspace: 'poster',
      client_request_id: id,
      prompt: promptByPlace(row, state.materials),
      output_count: 1,
      resolution: state.resolution,
      aspect_ratio: state.ratio,
      image_refs: imageReferences(row, state.materials),
    };
    return buildGenerationV2Body(body, 'quote');
  }

  async function beginOmbrix35SetRun(order: SetOrder, regenerationKey = ''): Promise<void> {
    const { status, message } = base.state();
    base.showStatus('submitting', checkingText);
    await send(order, regenerationKey);
    // It was refused before anything was written down, and the workflow says why.
    if (base.state().status === 'submitting') base.showStatus(status, message);
  }

  /** What an earlier press has left of the same set is sent in place of new requests. An image made anew has a key. */
  async function send(order: SetOrder, regenerationKey: string): Promise<void> {
    const { draftKey } = order;
    if (regenerationKey) {
      const details = { ecommerceRegenerationKey: regenerationKey };
      const isLast = (request: PendingImageRequest) => request.details?.ecommerceRegenerationKey === regenerationKey;
      showSetOf(workflow.view().pending.filter(isLast));
      await beginQuote(() => build(order, details), { independentKey: regenerationKey });
      return;
    }
    showSetOf(unsentOfDraft(workflow.view().pending, draftKey));
    await beginQuote(() => build(order, { generationDraftKey: draftKey }), { draftKey });
  }

  function showSetOf(unsent: readonly PendingImageRequest[]): void {
    for (const image of unsent) {
      const { generationBatchId: id } = image;
      if (!base.storedTask(id)) prepared.set(id, setOfLeftImage(base, image, unsent));
    }
    if (unsent[0]) view.show(unsent[0].generationBatchId);
  }

  /** What earlier presses have left of any set, as it was written down: after a restart no photo is the same any more. */
  async function sendUnsent(): Promise<void> {
    const unsent = workflow.view().pending.filter(isUnsent);
    showSetOf(unsent);
    await recoverPending(unsent.map(({ id }) => id));
  }

  /** The next press orders, whatever the model, so that it isn't read any longer why an earlier one has ordered nothing. */
  function endRefusal(): void {
    if (isToldHereAlone(voice.said.getState())) voice.press();
  }

  return { ...workflow, beginOmbrix35SetRun, sendUnsent, endRefusal };
}

export type PerImageWorkflow = ReturnType<typeof createPerImageWorkflow>;
