/*
 * Quotes, accepts and reports generation tasks for images and videos. Both quote and submit first
 * pass the body through the canonical check, and for a video the fingerprint from the quote must
 * come back with the submit. After that a client can follow the task by its id or look it up by
 * the id it chose for the request, which tells whether the request was accepted, is still being
 * decided or was rejected. The submit and the task lookup answer through the same reply function.
 */
import { createHash } from 'node:crypto';
import {
  buildGenerationV2Body,
  type GenerationV2Body,
} from '../../pages/core/contracts/generation-v2/request/canonical-body.ts';
import { generationV2QueryPath } from '../../pages/core/contracts/generation-v2/task-reply.ts';
import { record } from '../../pages/core/contracts/record.ts';
import { bodyOf, type Routes, refuse, type ServiceContext } from '../app.ts';
import { imageCapabilities, videoCapabilities } from '../capability-document.ts';
import { notCharged, progressOf, resultAddresses, startTask } from '../generation-tasks.ts';
import { points } from '../points.ts';
import type { GenerationTask } from '../records.ts';
import { filmOrder } from '../video-orders.ts';

const pointsPerImage = 150;
const pointsPerVideoSecond = 100;

/** The v2 route: one canonical body, one task, one answer that names everything it is about. */
export function generationV2Routes(app: Routes, context: ServiceContext): void {
  const { state } = context;

  app.get('/client/generation-v2/capabilities', (c) => {
    const contract = c.req.query('image_contract');
    if (contract === undefined) return c.json(videoCapabilities());
    return contract === 'gpt25_direct_submit_v1' ? c.json(imageCapabilities()) : refuse(422, '不支持的接口版本');
  });

  app.post('/client/generation-v2/quote', async (c) => {
    const body = canonical(await bodyOf(c), 'quote');
    const { model, output_count, duration, resolution, aspect_ratio, aspectRatio } = body;
    const isVideo = model === 'video_minimax_h3';
    // In hundredths: a video of 6 seconds costs 600 whatever the output count, and 4 images cost
    // 600 whatever their size. Submit repeats these sums, so a change here belongs there too.
    const price = isVideo ? pointsPerVideoSecond * Number(duration) : pointsPerImage * output_count;
    return c.json({
      success: true,
      model_id: model,
      output_count,
      estimated_points: points(price),
      currency: 'points',
      price_source: 'server',
      quote_fingerprint: fingerprintOf(body),
      ...(isVideo
        ? { billable_seconds: duration, points_per_second: points(pointsPerVideoSecond) }
        : { normalized_parameters: { resolution, aspect_ratio, aspectRatio } }),
    });
  });

  app.post('/client/generation-v2/submit', async (c) => {
    const body = canonical(await bodyOf(c), 'submit');
    const isVideo = body.model === 'video_minimax_h3';
    // Hashes the submitted body again, so a duration changed since the quote, or a missing
    // fingerprint, ends in 409 before a task starts. Images are not compared.
    if (isVideo && body.quote_fingerprint !== fingerprintOf(body)) {
      refuse(409, '报价已变化，请重新确认', 'QUOTE_CHANGED', notCharged);
    }
    const task = startTask(context, c, {
      route: 'v2',
      clientRequestId: body.client_request_id ?? '',
      model: body.model,
      workspace: body.workspace,
      businessMode: body.business_mode,
      body,
      ...(isVideo
        ? filmOrder(body.model, pointsPerVideoSecond * Number(body.duration), body.ratio)
        : { outputs: outputsOf(body), points: pointsPerImage * body.output_count, wallet: 'image' }),
    });
    return c.json(reply(task));
  });

  const own = (accountId: number, found: (task: GenerationTask) => boolean) =>
    state.records.tasks.find((task) => task.route === 'v2' && task.accountId === accountId && found(task));

  app.get('/client/generation-v2/tasks/:id', (c) => {
    const task = own(c.get('account').id, (one) => one.id === c.req.param('id'));
    return task ? c.json(reply(task)) : refuse(404, '任务不存在');
  });

  app.get('/client/generation-v2/requests/:id', (c) => {
    const id = c.req.param('id');
    const task = own(c.get('account').id, (one) => one.clientRequestId === id);
    // A request without a task may still be known from the rejected list, which is why known is
    // kept apart from task below.
    const known = task ?? state.records.rejected.find((one) => one.clientRequestId === id);
    const answer = { success: true, lookup_contract_version: 1, client_request_id: id, can_resubmit: false };
    if (!known)
      return c.json({ ...answer, found: false, recovery_state: 'not_found', task_id: null, query_path: null });
    // Until decidedAt the task exists, but its id and path stay null and the state is accepting.
    const isAccepted = task !== undefined && state.clock.now() >= task.decidedAt;
    return c.json({
      ...answer,
      found: true,
      model_id: known.model,
      generation_route: 'v2',
      recovery_state: isAccepted ? 'accepted' : task ? 'accepting' : 'rejected',
      task_id: isAccepted ? task.id : null,
      query_path: isAccepted ? generationV2QueryPath(task.id) : null,
    });
  });

  // Numbers the states for the client: 0 submitted, 1 other unfinished states, 2 completed, 3
  // failed. The two finished ones set terminal, and a failed task reports a charge of 0 with the
  // reason in data.
  const reply = (task: GenerationTask) => {
    const status = progressOf(context, task);
    const common = {
      success: true,
      model_id: task.model,
      client_request_id: task.clientRequestId,
      task_id: task.id,
      query_path: generationV2QueryPath(task.id),
      status,
    };
    if (status === 'failed') {
      const data = { status: 3, message: '内容安全审核未通过，请调整素材或描述后重试' };
      return { ...common, terminal: true, charged_points: 0, data };
    }
    if (status !== 'completed') return { ...common, terminal: false, data: { status: status === 'submitted' ? 0 : 1 } };
    const addresses = resultAddresses(context, task);
    // A missing address marks an output that failed. With 4 outputs and one missing, result_urls
    // has 3 entries, partial_success is true and outputs lists all 4 by index; with no address
    // left partial_success is false.
    const urls = addresses.filter((address) => address !== undefined);
    return {
      ...common,
      terminal: true,
      output_count: task.outputs.length,
      charged_points: points(task.points),
      partial_success: urls.length > 0 && urls.length < addresses.length,
      data: {
        status: 2,
        result_urls: urls,
        ...(addresses.length > 1 && {
          outputs: addresses.map((address, index) =>
            address
              ? { index, status: 'completed', result_url: address }
              : { index, status: 'failed', error_code: 'OUTPUT_FAILED' },
          ),
        }),
      },
    };
  };
}

/** A quote holds for one request and no other. */
function fingerprintOf({ quote_fingerprint: _, client_request_id: __, ...asked }: GenerationV2Body): string {
  // Both ids are left out, as the fingerprint cannot cover itself and the request id may differ
  // between quote and submit. The hash is over JSON text, so the order of the fields counts as
  // well as their values.
  return createHash('sha256').update(JSON.stringify(asked)).digest('hex');
}

/** The service takes a request only in the one form that both sides agreed on. */
function canonical(sent: Record<string, unknown>, mode: 'quote' | 'submit'): GenerationV2Body {
  try {
    const body = buildGenerationV2Body(sent, mode);
    if (JSON.stringify(body) === JSON.stringify(sent)) return body;
  } catch (error) {
    return refuse(422, error instanceof Error ? error.message : '请求格式不正确', 'INVALID_REQUEST');
  }
  // Kept after the try, so that the catch does not take this refusal for a builder error.
  return refuse(422, '请求不是约定的格式', 'INVALID_REQUEST');
}

function outputsOf(body: GenerationV2Body): GenerationTask['outputs'] {
  // A value of "1024x1536" gives width 1024 and height 1536.
  const [width = 1024, height = 1024] = String(body.aspectRatio).split('x').map(Number);
  const params = record(body.params);
  // Without slicing an output is a single picture, a grid of 1 by 1.
  const rows = Number(params?.slice_rows ?? 1);
  const cols = Number(params?.slice_cols ?? 1);
  return Array.from({ length: body.output_count }, () => ({ width, height, rows, cols }));
}
