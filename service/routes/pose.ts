/*
 * Offers models for changes of pose, quotes a price and starts the task. Generating checks the
 * body, picks the route by model, and passes outputs and points to `startTask`. The receipt is
 * then built from the stored task, both right after submitting and when the client looks it up by
 * request id. One model needs a pricing key from the quote route, while models on the newer route
 * must not send one. The last three routes serve a single fixed older task, whose results are
 * pictures of templates.
 */
import { isOnNewerRoad } from '../../pages/core/contracts/generation-v2/models.ts';
import { imageModelRatioOptions } from '../../pages/core/contracts/image-models/catalogue.ts';
import { ratioSizesOfTier } from '../../pages/core/contracts/image-models/pixel-sizes.ts';
import { bodyOf, data, type Routes, type ServiceContext, text } from '../app.ts';
import { startTask } from '../generation-tasks.ts';
import { imagePrice, orderedPictures } from '../image-orders.ts';
import { decimalPoints } from '../points.ts';
import { poseRecords, refusePose } from '../pose/pose-records.ts';
import { signedAddress, templateObject } from '../pose/pose-storage.ts';
import { poseTemplates } from '../pose/pose-templates.ts';
import type { GenerationTask } from '../records.ts';

const otherModel = 'image_nanoBanana2_1';
const pointsPerPicture = 150;

/** Changes of pose. The tasks themselves run on the two generation routes. */
export function poseRoutes(app: Routes, context: ServiceContext): void {
  const { state } = context;
  app.get('/client/pose/capabilities', (c) => {
    const mode = c.req.query('mode');
    // Only text mode offers several pictures at once, every other mode offers one.
    const countValues = mode === 'text' ? [1, 2, 3, 4] : [1];
    // Takes the model first and returns a function of the size tier, so that it can be handed to
    // `map` over the tiers below.
    const option = (modelId: string) => (sizeTier: string) => ({
      generationMode: 'standard',
      sizeTier,
      aspectRatios: imageModelRatioOptions(modelId, sizeTier).map(({ value }) => value),
      countValues,
    });
    const model = (modelId: string, displayName: string) => ({
      modelId,
      displayName,
      options: ['1K', '2K', '4K'].map(option(modelId)),
    });
    const models = [model(otherModel, 'Ombrix2.1'), model('image_gpt_2_5', 'Ombrix3.5')];
    return data(c, { mode, models, mannequinPreparation: { enabled: true } });
  });

  app.post('/client/pose/quote', async (c) => {
    const body = await bodyOf(c);
    const modelId = text(body.modelId);
    if (modelId !== otherModel) refusePose(422, '该模型无需报价', 'MODEL_NOT_QUOTED');
    // The estimate is for one picture of the given tier, since no count is passed on. Generating
    // multiplies by the count.
    return data(c, {
      modelId,
      pricingKey: pricingKey(body),
      expiresAt: new Date(state.clock.now() + 10 * 60_000).toISOString(),
      estimatedGenerationPoints: decimalPoints(imagePrice(otherModel, { size_tier: body.sizeTier })),
      depthPointsDue: '0',
    });
  });
  // The key is not stored but worked out again when generating. A quote for 2K gives
  // `price-image_nanoBanana2_1-2K`, so sending it with a `sizeTier` of 4K no longer matches and is
  // refused with 409.
  const pricingKey = ({ modelId, sizeTier }: Record<string, unknown>) => `price-${modelId}-${sizeTier}`;

  app.post('/client/pose/generate', async (c) => {
    const body = await bodyOf(c);
    const { id: accountId } = c.get('account');
    const isNewer = isOnNewerRoad(body.modelId);
    const sources = Array.isArray(body.poseSources) ? body.poseSources : [];
    if (
      !poseRecords(state).assets.some((asset) => asset.id === body.customerAssetId && asset.accountId === accountId)
    ) {
      refusePose(422, '模特图不存在，请重新上传', 'ASSET_NOT_FOUND');
    }
    if (!isNewer && body.pricingKey !== pricingKey(body)) refusePose(409, '报价已变化', 'QUOTE_CHANGED');
    // The mere presence of the field is refused, even if its value is null.
    if (isNewer && 'pricingKey' in body) refusePose(422, '该模型无需报价', 'INVALID_REQUEST');
    // Text mode needs a prompt and ignores the pose sources. Every other mode needs exactly one
    // source, so none and two are both refused.
    if (body.mode === 'text' ? !text(body.textPrompt) : sources.length !== 1) {
      refusePose(422, '请选择一个姿势', 'INVALID_REQUEST');
    }
    // The pose body uses camel case, while the shared image order functions read these older field
    // names.
    const order = { output_count: body.count, size_tier: body.sizeTier, aspect_ratio: body.aspectRatio };
    // A size such as `1024x1536` becomes width 1024 and height 1536. Only the newer route uses
    // these numbers, the older one takes its outputs from `orderedPictures`.
    const [width = 0, height = 0] = (ratioSizesOfTier(body.sizeTier)[String(body.aspectRatio)] ?? '')
      .split('x')
      .map(Number);
    // Points are the price of one picture times the count: on the newer route 2 pictures cost 2 ×
    // 150 = 300. The prefix `pose:` becomes part of the stored request id, and the lookup below
    // depends on it.
    const task = startTask(context, c, {
      route: isNewer ? 'v2' : 'legacy',
      clientRequestId: `pose:${body.clientRequestId}`,
      model: String(body.modelId),
      workspace: 'pose_studio',
      businessMode: 'domestic',
      body,
      outputs: isNewer ? [{ width, height, rows: 1, cols: 1 }] : orderedPictures(order),
      points: (isNewer ? pointsPerPicture : imagePrice(otherModel, order)) * Number(body.count),
      wallet: 'image',
    });
    return c.json(receiptOf(task));
  });

  // Until `decidedAt` the receipt holds back the task id and asks the client to reconcile. From
  // then on it names the charge and the address on the route that runs the task.
  const receiptOf = (task: GenerationTask) => {
    const names = { client_request_id: task.clientRequestId, model_id: task.model };
    if (state.clock.now() < task.decidedAt) return { ...names, status: 'needs_reconcile', task_id: null };
    const route = task.route === 'v2' ? 'generation-v2' : 'generation';
    return {
      ...names,
      allowed: true,
      status: 'submitted',
      task_id: task.id,
      charged_points: decimalPoints(task.points),
      query_path: `/client/${route}/tasks/${task.id}`,
    };
  };

  app.get('/client/pose/tasks/by-request/:id', (c) => {
    // The client asks with its bare id, so `abc` has to become `pose:abc` before it can match what
    // was stored when generating.
    const id = `pose:${c.req.param('id')}`;
    const task = state.records.tasks.find((one) => one.clientRequestId === id && one.accountId === c.get('account').id);
    return task ? c.json(receiptOf(task)) : refusePose(404, '任务不存在', 'TASK_NOT_FOUND');
  });

  /** Tasks of an earlier version of the service, which keeps their pictures itself. */
  app.get('/client/pose/tasks', (c) => {
    // The list shows the task without its results. The count of 2 is written by hand and has to
    // agree with the number of `subTasks`.
    const { subTasks: _, ...summary } = olderTask;
    return data(c, { items: [{ ...summary, count: 2 }], nextCursor: '' });
  });
  app.get('/client/pose/tasks/:task', (c) =>
    c.req.param('task') === olderTask.mainTaskId ? data(c, olderTask) : refusePose(404, '任务不存在', 'TASK_NOT_FOUND'),
  );
  app.get('/client/pose/tasks/:task/results/:sub/access', (c) => {
    // The older results use a template's id as their own, so the picture of a result is simply
    // that template's file.
    const template = poseTemplates.find(({ templateId }) => templateId === c.req.param('sub'));
    if (!template) refusePose(404, '图片不存在', 'RESULT_NOT_FOUND');
    return data(c, { url: signedAddress(context, templateObject(template.file)), expiresInSeconds: 300 });
  });
}

/**
 * Has to stand above `olderTask`, which calls it while the module loads. The path repeats the main
 * task id, so both places must change together.
 */
const olderResult = (templateId: string) => ({
  subTaskId: templateId,
  status: 'completed',
  chargedPoints: '1.50',
  refundedPoints: '',
  attemptCount: 1,
  resultAccessPath: `/client/pose/tasks/pose_6c8817c6aa/results/${templateId}/access`,
});

/**
 * The amounts are fixed strings that have to add up: two results at 1.50 each make the 3.00
 * charged for the whole task.
 */
const olderTask = {
  mainTaskId: 'pose_6c8817c6aa',
  mode: 'text',
  status: 'completed',
  createdAt: '2026-03-18T03:05:41.000Z',
  estimatedGenerationPoints: '3.00',
  chargedPoints: '3.00',
  refundedPoints: '',
  subTasks: [{ ...olderResult('tpl_hair'), poseMatchStatus: 'unmatched' }, olderResult('tpl_pocket')],
};
