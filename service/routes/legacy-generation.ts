/*
 * Quotes, accepts and reports generation tasks of the older route. A submitted body is checked and
 * priced, `startTask` turns it into a task, and the two lookups find that task again in
 * `state.records`, one by its query path and one by the client's own request id. A quote only
 * compares a price with the payer's balance and stores nothing. The recovery state is not stored
 * either: it follows from comparing the clock with the task's `decidedAt`.
 */
import { normalizeImageModel } from '../../pages/core/contracts/image-models/catalogue.ts';
import { bodyOf, type Routes, refuse, type ServiceContext, text } from '../app.ts';
import { startTask } from '../generation-tasks.ts';
import { imagePrice, orderedPictures } from '../image-orders.ts';
import { checkLegacyBody, type LegacyRoute } from '../legacy-bodies.ts';
import { acceptedReply, olderQueryPath, taskReply } from '../older-task-replies.ts';
import { points } from '../points.ts';
import type { GenerationTask } from '../records.ts';
import { orderedVideo, videoPrice } from '../video-orders.ts';

/**
 * The check comes first because it yields the model that the price depends on. The price holds for
 * one picture, so 3 ordered pictures at 100 points each make a task of 300.
 */
const orderedImages = (route: LegacyRoute, body: Record<string, unknown>) => {
  const model = checkLegacyBody(route, body);
  const outputs = orderedPictures(body);
  return { model, outputs, points: imagePrice(model, body) * outputs.length, wallet: 'image' } as const;
};

const submitRoutes: LegacyRoute[] = ['submit', 'white-bg/submit', 'detail/submit', 'product-main-fast/submit'];

/** The older route: videos, and images of all models but the 3.5 one, each kind with a body of its own. */
export function legacyGenerationRoutes(app: Routes, context: ServiceContext): void {
  const { state } = context;

  app.post('/client/generation/quote', async (c) => {
    const body = await bodyOf(c);
    const model = normalizeImageModel(body.model);
    if (!text(body.client_request_id).startsWith('quote-')) refuse(422, '报价请求编号不正确');
    const payer = state.account(c.get('account').billingId);
    const isVideo = body.workspace === 'video';
    const balance = isVideo ? payer.video : payer.image;
    // A count that is missing, zero, negative or not a number is priced as one picture. Without a
    // known model the value stays falsy and ends in the refusal for a missing price below.
    const imagesPrice = model && imagePrice(model, body) * Math.max(1, Number(body.output_count) || 1);
    const price = isVideo ? videoPrice(body) : imagesPrice;
    const quote = { estimated_points: points(price || 0), billing_account_balance: points(balance) };
    if (!price) return c.json({ allowed: false, ...quote, reason: '该模型暂不支持报价' }, 422);
    // A balance equal to the price is enough: 200 points pay for a price of 200, and 199 do not.
    if (price > balance) return c.json({ allowed: false, ...quote, reason: '点数不足，请充值后再试' }, 402);
    return c.json({ allowed: true, ...quote });
  });

  for (const route of submitRoutes) {
    app.post(`/client/generation/${route}`, async (c) => {
      const body = await bodyOf(c);
      // Only the plain submit route can order a video. The other three treat the body as images,
      // whatever its workspace says.
      const isVideo = route === 'submit' && body.workspace === 'video';
      const task = startTask(context, c, {
        route: 'legacy',
        clientRequestId: String(body.client_request_id),
        workspace: String(body.workspace),
        businessMode: String(body.business_mode),
        body,
        ...(isVideo ? orderedVideo(body) : orderedImages(route, body)),
      });
      return c.json(acceptedReply(task));
    });
  }

  app.get('/client/generation/tasks/:id', (c) => {
    const path = `/client/generation/tasks/${c.req.param('id')}`;
    // The whole address is compared and not just the id, so a task is found here only if
    // `olderQueryPath` sends its client to this very route.
    const isAsked = (one: GenerationTask) => one.route !== 'v2' && olderQueryPath(one) === path;
    const task = state.records.tasks.find((one) => one.accountId === c.get('account').id && isAsked(one));
    return task ? c.json(taskReply(context, task)) : refuse(404, '任务不存在');
  });

  app.get('/client/generation/requests/:id', (c) => {
    const id = c.req.param('id');
    const task = ownTask(c.get('account').id, (one) => one.clientRequestId === id);
    const refused = state.records.rejected.find((one) => one.clientRequestId === id);
    const recovery = recoveryOf(task, refused !== undefined);
    // The task id and query path stay null until the task is accepted, though the model is already
    // told while it is pending. A wait of 3 seconds is named only for the two states that may
    // still change, `accepting` and `not_found`.
    return c.json({
      success: true,
      lookup_contract_version: 1,
      found: recovery !== 'not_found',
      client_request_id: id,
      generation_route: 'legacy',
      can_resubmit: false,
      retry_after_seconds: recovery === 'accepting' || recovery === 'not_found' ? 3 : 0,
      recovery_state: recovery,
      model_id: task?.model ?? refused?.model ?? null,
      task_id: recovery === 'accepted' ? task?.id : null,
      query_path: task && recovery === 'accepted' ? olderQueryPath(task) : null,
    });
  });

  // A task counts before a refusal with the same request id. With `decidedAt` at 5000, a lookup at
  // 4999 says `accepting` and one at 5000 says `accepted`.
  const recoveryOf = (task: GenerationTask | undefined, isRefused: boolean) => {
    if (task) return state.clock.now() < task.decidedAt ? 'accepting' : 'accepted';
    return isRefused ? 'rejected' : 'not_found';
  };

  // This and `recoveryOf` are constants declared below the handler that uses them. That works
  // because the handler runs only on a request, after this function has finished.
  const ownTask = (accountId: number, found: (task: GenerationTask) => boolean) =>
    state.records.tasks.find((task) => task.route === 'legacy' && task.accountId === accountId && found(task));
}
