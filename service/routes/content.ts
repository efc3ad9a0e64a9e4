/*
 * Sells a short product text made from fixed templates. The handler reads the request, checks the
 * wallet of the billing account, books the charge and saves, and then answers with the finished
 * text in the same reply, so there is no task to poll. The content type picks one of two builders,
 * which fill gaps in their sentences with defaults.
 */
import { bodyOf, type Routes, refuse, type ServiceContext, text } from '../app.ts';
import { points } from '../points.ts';

/** Hundredths of a point for one copy. */
const price = 20;

/** Writes copy for notes, image posts and scripts. */
export function contentRoutes(app: Routes, { state }: ServiceContext): void {
  app.post('/client/content/generate', async (c) => {
    const body = await bodyOf(c);
    const clientRequestId = text(body.client_request_id);
    const name = text(body.product_name) || text(body.category);
    if (!clientRequestId || !name) refuse(422, '请填写商品名称或商品类目');
    // Balance and login are separate: the wallet belongs to the billing account, while the charge
    // below names the account that signed in.
    const payer = state.account(c.get('account').billingId);
    // Refuse before an id is drawn or the balance touched; a wallet holding exactly 20 still pays
    // and ends at 0.
    if (payer.image < price) refuse(402, '主账号余额不足，请充值后再试');
    const taskId = state.id('copy_');
    payer.image -= price;
    state.records.charges.push({
      clientRequestId,
      taskId,
      accountId: c.get('account').id,
      wallet: 'image',
      points: price,
      at: state.clock.now(),
      refunded: false,
    });
    state.save();
    const charged = { success: true, task_id: taskId, status: 'completed', charged_points: points(price) };
    const isComment = body.content_type === 'buyer_show_comment';
    return c.json({ ...charged, data: isComment ? commentFor(name, body) : copyFor(name, body) });
  });
}

/** What a buyer might write beside photos of the product: 150 Chinese characters and more. */
function commentFor(name: string, body: Record<string, unknown>) {
  const scene = text(body.usage_scene) || '平常的一天';
  return {
    body: [
      `这款${name}和商品图里的样子一致，颜色看着很舒服，不会太抢眼😊。`,
      `拍照的时候是${scene}，自然光落在上面，边角和纹理都能看清楚📷。`,
      '放在手边的位置刚刚好，拿起来、放下去都顺手，和身边的小物件也搭得起来🌿。',
      '我喜欢它干干净净的感觉，没有多余的装饰，看久了也不会腻✨。',
      '几张照片换了不同的角度，远一点能看到整体的比例，近一点能看到细节，大家可以对照着看🔍。',
      '如果你也在找一件日常里用得上的东西，可以先把照片存下来，再按自己的习惯慢慢挑💛。',
    ].join(''),
  };
}

function copyFor(name: string, body: Record<string, unknown>) {
  // A text such as "A，B。C" yields A as the lead point and B and C as the others. Empty pieces are
  // dropped first, so an empty field leaves an empty list and the default applies.
  const [point = '好用、好看、好打理', ...others] = text(body.selling_points)
    .split(/[\n，。；]+/)
    .filter(Boolean);
  const people = text(body.target_audience) || '想让日常更省心的你';
  const scene = text(body.usage_scene).split('\n')[0] || '每天都用得上的时候';
  return {
    title_options: [`${name}，用过才知道有多顺手`, `${people}，可以看看这款${name}`, `${name}放进日常，三个真实瞬间`],
    body: [
      `最近常用的一件东西，就是这款${name}。`,
      `${point}。${others.map((other) => `${other}。`).join('')}拿到手先看细节，再放进真实的使用里，感受会更准确。`,
      `适合的场景：${scene}。不用刻意准备，顺手就能用起来。`,
      `如果你也是${people}，可以先收藏，等需要的时候再对照自己的情况挑选。`,
    ].join('\n\n'),
    topics: [name, '#好物分享', '日常使用', '真实体验'].map((topic) => topic.replaceAll(' ', '')),
    image_text_suggestions: [`首图：${name}的整体样子`, `第 2 页：${point}`, '第 3 页：放进使用场景的一张'],
    risk_warnings: ['请按商品实际信息核对描述，不要写未经证实的功效。'],
  };
}
