/*
 * Plans prompts for a set of product pictures and shows the tasks that made such sets. An accepted
 * analysis request is stored with the time at which it will be ready and answered with its id;
 * polling compares that time with the clock and builds the items from the stored body when asked,
 * so no work runs in between. The set tasks are read from the shared records and are not started
 * here.
 */
import { readFirstText } from '../../pages/core/base/read-first.ts';
import { recordOrEmpty } from '../../pages/core/base/reply-readers.ts';
import { buildEcommerceSetAnalyzeBody } from '../../pages/core/contracts/ecommerce-set/analyze-body.ts';
import { bodyOf, type Ctx, type Routes, refuse, type ServiceContext, text } from '../app.ts';
import { progressOf, resultAddresses } from '../generation-tasks.ts';
import { points } from '../points.ts';
import type { SetAnalysis } from '../records.ts';

const counts = [4, 6, 9, 12];
const ratios = ['1:1', '4:3', '3:4', '4:5', '9:16', '16:9'];

/** Sets of product pictures: prompts written for a product, and the tasks of earlier clients that made a whole set. */
export function ecommerceSetRoutes(app: Routes, context: ServiceContext): void {
  const { state, mediaAddress } = context;
  const root = '/client/ecommerce-set';
  // Records without this list get one before it is taken out below. The handlers share that one
  // array, so a push reaches what is saved, and replacing state.records.analyses later would cut
  // them off from it.
  state.records.analyses ??= [];
  const { analyses } = state.records;

  app.get(`${root}/capabilities`, (c) => {
    const offer = { available: true, allowed_counts: counts, allowed_ratios: ratios };
    return c.json({ success: true, models: { image_gpt: offer, image_nanoBanana2: offer } });
  });

  /** Every accepted request is kept, also one that was sent before. */
  app.post(`${root}/analyze`, async (c) => {
    const body = await bodyOf(c);
    const accountId = c.get('account').id;
    if (!text(body.client_request_id)) refuse(422, '缺少请求编号');
    // The body must equal its own rebuilt form as text, so a field that the builder drops or puts
    // in another place leads to a refusal. If the rebuild throws, the left side is undefined and
    // never equals the string.
    if (JSON.stringify(rebuilt(body)) !== JSON.stringify(body)) refuse(422, '请求参数不正确');
    const isOwn = (address: string) =>
      state.records.uploads.some(
        (upload) => upload.accountId === accountId && address === `${mediaAddress}/${upload.path}`,
      );
    const assets = Array.isArray(body.assets) ? body.assets.map(recordOrEmpty) : [];
    // The length is tested first, because every is true for an empty list.
    if (assets.length === 0 || !assets.every(({ url }) => isOwn(text(url))))
      refuse(422, '素材地址无法读取，请重新上传');

    const { outcome = 'complete', delayMs = state.taskMs } = c.get('outcome') ?? {};
    const now = state.clock.now();
    const fault = c.get('analysis');
    const analysis: SetAnalysis = {
      id: state.id('analysis_'),
      accountId,
      clientRequestId: text(body.client_request_id),
      body,
      readyAt: now + delayMs,
      outcome,
      ...(fault && { fault }),
    };
    analyses.push(analysis);
    state.save();
    // The analysis is already stored at this point; the reply just lacks the id to poll for.
    if (fault === 'no-task') return c.json({ success: true });
    return c.json({ success: true, data: { task_id: analysis.id, status: 'queued' } });
  });

  app.get(`${root}/analysis/tasks/:id`, (c) => {
    const analysis = analyses.find(
      ({ id, accountId }) => id === c.req.param('id') && accountId === c.get('account').id,
    );
    if (!analysis) refuse(404, '任务不存在');
    // The outcome stuck keeps the task running however late it is asked for.
    const isDone = state.clock.now() >= analysis.readyAt && analysis.outcome !== 'stuck';
    if (!isDone) return c.json({ success: true, data: { task_id: analysis.id, status: 'running' } });
    if (analysis.outcome === 'failed') {
      return c.json({ success: true, data: { status: 'failed', message: '商品图片无法识别，请更换更清晰的图片' } });
    }
    const result = { status: 'completed', analysis_id: `plan_${analysis.id}`, items: itemsOf(analysis) };
    return c.json({ success: true, data: { task_id: analysis.id, result } });
  });

  app.get(`${root}/tasks/:id`, (c: Ctx) => {
    const task = state.records.tasks.find(
      ({ id, accountId }) => id === c.req.param('id') && accountId === c.get('account').id,
    );
    if (!task) refuse(404, '任务不存在');
    const progress = progressOf(context, task);
    const addresses = progress === 'completed' ? resultAddresses(context, task) : [];
    // Items follow the outputs by place. In a completed task an output without an address counts
    // as failed; otherwise the list of addresses is empty and each item takes the status of the
    // task.
    const items = task.outputs.map((_, place) => {
      const address = addresses[place];
      const status = address ? 'succeeded' : progress === 'completed' ? 'failed' : progress;
      return { index: place + 1, status, ...(address && { image_url: address }) };
    });
    return c.json({ success: true, data: { status: progress, charged_points: points(task.points), items } });
  });
}

function rebuilt(body: Record<string, unknown>): unknown {
  try {
    return buildEcommerceSetAnalyzeBody(body);
  } catch {
    return undefined;
  }
}

const places = ['石台中央', '木桌左侧三分之一处', '窗边矮凳上', '米色布面上', '浅灰台阶上', '手掌之上'];
const angles = ['平视略俯，50 毫米焦段', '四十五度俯拍，35 毫米焦段', '贴近桌面的低机位，85 毫米焦段'];
const lights = [
  '左上柔光为主光，右侧窄轮廓光勾出边缘，投影向右下渐隐',
  '清晨侧逆光穿过窗格，暗部用白板补亮，影子落在前景',
  '顶部大面积柔光均匀铺开，底部留一道浅浅的接触阴影',
];
const grounds = [
  '背景为低饱和米灰墙面与一枝虚化尤加利，右上留三分之一空白放标题',
  '背景是同色系的渐远台面，顶部留白放一行卖点，视线由标题落到商品',
  '前景一角虚化亚麻布，中景是商品，远景只剩柔和色块，左侧留出说明文字区',
];

/** As a writer would: long, and sometimes against the rules about ratios, which the client has to mend. */
function itemsOf({ body, fault }: SetAnalysis) {
  const targets = Array.isArray(body.target_items) ? body.target_items.map(recordOrEmpty) : [];
  // Misnumbered swaps the second and third index: places 0 to 3 give 1, 3, 2 and 4, as the list
  // ends there and the place itself takes over.
  const order = fault === 'misnumbered' ? [1, 3, 2] : [];
  return targets.map((target, place) => {
    const [type, ratio] = [readFirstText(target, ['image_type']), readFirstText(target, ['ratio'])];
    // Lists wrap at their own length: place 4 takes places[4] but angles[1], lights[1] and
    // grounds[1].
    const choose = (list: string[]) => list[place % list.length];
    const scene = `@图片1 中的商品立在${choose(places)}，占画面六成，${choose(angles)}；${choose(lights)}；${choose(grounds)}。`;
    const opening = place % 3 === 1 ? `${ratio} 竖版，` : '';
    return {
      index: order[place] ?? place + 1,
      image_type: type,
      ratio,
      references: target.references,
      prompt: fault === 'template' ? `画布尺寸：${ratio}` : `${opening}${type}：${scene}`,
    };
  });
}
