/*
 * Turns the body of a video request into an order with its model, price and output size, or
 * refuses it. orderedVideo chooses one of three checks by the fields that are present, while
 * orderedMotion compares the body with what the client's own builder makes of it. The checks
 * return nothing and rely on refuse and refuseWith to throw, since the code behind them goes on as
 * if the values were right. videoPrice stands apart and answers 0 where the others would refuse.
 */
import { buildMotionTransferRequest } from '../pages/core/contracts/video/motion-transfer/request-body.ts';
import { buildOmniRequest, type OmniRequest } from '../pages/core/contracts/video/omni/request-body.ts';
import { isStrictHttpsAddress } from '../pages/core/contracts/web-address.ts';
import { refuse, refuseWith, text } from './app.ts';
import type { GenerationTask, Hundredths } from './records.ts';
import { motionModel, motionPrice, omniModel, omniPrice, tierModel, tierPrice } from './video-models.ts';

type Body = Record<string, unknown>;

interface VideoOrder {
  model: string;
  points: Hundredths;
  outputs: GenerationTask['outputs'];
  film: true;
  wallet: 'video';
}

/** What the service asks for a video that isn't ordered yet; 0 for what it can't price. */
export function videoPrice({ model, model_id: modelId, duration }: Body): Hundredths {
  const prices = new Map([
    [omniModel.model_id, omniPrice],
    [tierModel.model_id, tierPrice],
  ]);
  // A missing or unreadable duration gives NaN, which becomes 0 here. Ten seconds of OMNI cost 50
  // * 10 = 500 hundredths, or 5 points.
  return (prices.get(text(modelId) || text(model)) ?? 0) * (Number(duration) || 0);
}

/** What a video request of the older route asks for. Whatever no client would send is refused. */
export function orderedVideo(body: Body): VideoOrder {
  // model_id decides first: a body that has both model_id and params is checked as a tier order.
  const isTier = body.model_id !== undefined;
  const isOfBatch = body.params !== undefined;
  if (isTier) checkTierBody(body);
  else if (isOfBatch) checkBatchBody(body);
  else checkOmniBody(body);
  const price = isTier ? tierPrice : omniPrice;
  const model = isTier ? tierModel.model_id : omniModel.model_id;
  // Runs after the check, so a tier duration is known to be a whole number in range: 5 seconds
  // cost 60 * 5 = 300 hundredths.
  return filmOrder(model, price * Number(body.duration), body.aspect_ratio);
}

export function orderedMotion(body: Body): VideoOrder {
  // The builder takes the mode as crossBorder where the request says cross. Only this copy is
  // changed; the comparison below uses the body as it came.
  const page = { ...body, business_mode: body.business_mode === 'cross' ? 'crossBorder' : body.business_mode };
  const expected = attempt(() => buildMotionTransferRequest(page, motionModel));
  // Comparing JSON text makes the order of the keys count as well as their values. If the builder
  // throws, its message stands in expected and is shown in the refusal.
  if (expected !== JSON.stringify(body)) refuse(422, `参数不正确：${expected}`);
  // Rounds a broken duration up to a whole hundredth: 2.345 seconds cost 235.
  return filmOrder(motionModel.model_id, Math.ceil(motionPrice * Number(body.duration)));
}

/** Nothing is charged, and the reply says so in full: the client may believe no other one. */
function checkOmniBody(body: Body): void {
  const expected = attempt(() => buildOmniRequest(body as unknown as OmniRequest, omniModel));
  if (expected === JSON.stringify(body)) return;
  // An expected text that begins with a brace is a body that was built but differs, so a general
  // sentence is given. Anything else is the builder's own objection and is passed on.
  refuseWith(400, {
    allowed: false,
    reason: expected.startsWith('{') ? '请求不是约定的格式' : expected,
    error_code: 'OMNI_INVALID_PARAMETERS',
    task_id: null,
    charged: false,
    charged_points: 0,
    terminal: true,
    retryable: false,
  });
}

const tierFields = [
  'model_id',
  'business_mode',
  'workspace',
  'output_count',
  'client_request_id',
  'prompt',
  'duration',
  'aspect_ratio',
  'resolution',
  'image_urls',
  'watermark',
];

function checkTierBody(body: Body): void {
  const { duration, aspect_ratio: ratio } = tierModel.field_schema;
  const unknown = Object.keys(body).find((name) => !tierFields.includes(name));
  if (unknown) refuse(422, `不支持的参数：${unknown}`);
  if (body.model_id !== tierModel.model_id) refuse(422, '该模型暂未开放');
  const seconds = Number(body.duration);
  // A missing duration is NaN by now and fails the integer test, so it needs no check of its own.
  const isLength = Number.isInteger(seconds) && seconds >= duration.minimum && seconds <= duration.maximum;
  if (!isLength) refuse(422, '参数不正确：duration');
  if (!ratio.enum.includes(text(body.aspect_ratio))) refuse(422, '参数不正确：aspect_ratio');
  // Pictures are optional for this model and a missing list counts as empty. checkBatchBody hands
  // the field over as it is, so there a missing list is refused.
  checkCommon(body, body.image_urls ?? []);
}

/** Batches order OMNI in the form that all older video models had. */
function checkBatchBody(body: Body): void {
  const { duration, aspect_ratio: ratio } = omniModel.field_schema;
  if (body.model !== omniModel.model_id) refuse(422, '该模型暂未开放');
  if (!duration.enum.includes(Number(body.duration))) refuse(422, '参数不正确：duration');
  if (!ratio.enum.includes(text(body.aspect_ratio))) refuse(422, '参数不正确：aspect_ratio');
  checkCommon(body, body.image_urls);
}

function checkCommon(body: Body, pictures: unknown): void {
  if (!text(body.client_request_id)) refuse(422, '参数不正确：client_request_id');
  if (!text(body.prompt)) refuse(422, '请填写提示词');
  // The comparison is strict: the text '1' is refused like any other count.
  if (body.output_count !== 1) refuse(422, '参数不正确：output_count');
  if (!['domestic', 'cross'].includes(text(body.business_mode))) refuse(422, '参数不正确：business_mode');
  // An empty list passes, because every holds when there is nothing to test.
  if (!Array.isArray(pictures) || !pictures.every(isStrictHttpsAddress)) refuse(422, '参数不正确：image_urls');
}

/** The body as the client's own rules make it, or what they object to. */
function attempt(build: () => object): string {
  try {
    return JSON.stringify(build());
  } catch (error) {
    return error instanceof Error ? error.message : String(error);
  }
}

/**
 * The ratio only chooses between a wide and an upright size: 4:3 also gets 1280 by 720, and 1:1
 * gets 720 by 1280, as does a motion order, which passes no ratio.
 */
export function filmOrder(model: string, points: Hundredths, ratio?: unknown): VideoOrder {
  const isWide = ['16:9', '4:3'].includes(text(ratio));
  const size = isWide ? { width: 1280, height: 720 } : { width: 720, height: 1280 };
  return { model, points, outputs: [{ ...size, rows: 1, cols: 1 }], film: true, wallet: 'video' };
}
