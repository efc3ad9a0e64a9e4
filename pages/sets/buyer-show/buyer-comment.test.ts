/*
 * Tests the buyer's comment from two sides: how a reply or an error is read, and how the comment
 * cards ask, report and copy. The card tests first want a comment for a generation id, then
 * announce that its photos were accepted, and poll the store because the reply comes later.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { ApiRequestError } from '../../core/base/request-errors.ts';
import { buyerShowCommentErrorText, parseBuyerShowComment } from './buyer-comment.ts';
import { createBuyerComments } from './comment-cards.ts';

/**
 * The blanks around the name are there on purpose: the request is expected to carry it trimmed.
 */
const texts = { productName: ' 红色手提包 ', category: '女包', scene: '下班路上' };

// void drops the result, since Vitest would take a returned function for a cleanup.
beforeEach(() => void beginAccountScope({ access_token: 't', actor_user_id: 7 }));
afterEach(() => vi.unstubAllGlobals());

// A comment that is there outweighs a failed status or code. When data is no record, the body is
// read from the outer reply, and a success without a body gives an empty text.
test.each([
  [{ success: true, data: { body: ' 很好看 ' }, task_id: 'copy_1', charged_points: 0.2 }, '很好看'],
  [{ status: 'failed', data: { body: '很好看' } }, '很好看'],
  [{ code: 500, data: { body: '很好看' } }, '很好看'],
  [{ data: '文字', body: '在外层' }, '在外层'],
  [{ success: true, data: {} }, ''],
])('reads %o', (reply, body) => {
  expect(parseBuyerShowComment(reply).body).toBe(body);
});

// In the first case the empty message still counts as the reason found, so error is not consulted
// and the general text is thrown.
test.each([
  [{ success: false, message: '', error: '别处的原因' }, '评语生成失败'],
  [{ success: false, reason: '商品信息不足' }, '商品信息不足'],
  [{ status: 'FAILED' }, '评语生成失败'],
  [{ code: 402, detail: '主账号余额不足' }, '主账号余额不足'],
])('takes %o for a failure', (reply, reason) => {
  expect(() => parseBuyerShowComment(reply)).toThrow(reason);
});

test.each([
  [new ApiRequestError(404, {}, '文案接口暂未上线，请联系管理员'), '文案接口暂未上线，请联系管理员'],
  [new ApiRequestError(402, {}, '主账号余额不足，请充值后再试'), '主账号余额不足，请充值后再试'],
  [new Error('评语生成失败'), '评语生成失败'],
])('a failed comment says why: %s', (error, text) => {
  expect(buyerShowCommentErrorText(error)).toContain(text);
});

test('a comment is asked for once, however often the service speaks of the photos', async () => {
  const generateContentPackage = vi.fn(async () => ({ success: true, data: { body: '很好看' } }));
  const comments = createBuyerComments({ generateContentPackage });
  comments.want('show', 'comment', texts);
  // Nothing was wanted for this id, so it must not lead to a request; the repeated 'show' below
  // must not lead to a second one.
  comments.photosAccepted('another');
  comments.photosAccepted('show');
  comments.photosAccepted('show');
  await expect.poll(() => comments.cards.getState()[0]?.status).toBe('succeeded');
  expect(generateContentPackage).toHaveBeenCalledOnce();
  expect(generateContentPackage).toHaveBeenCalledWith(
    expect.objectContaining({ product_name: '红色手提包', content_type: 'buyer_show_comment' }),
  );
  expect(comments.cards.getState()).toMatchObject([
    { generationTaskId: 'show', body: '很好看', message: '评语已生成' },
  ]);
});

// Status 0 stands for a request that got no answer, so whether the service has charged for it
// can't be known.
test('a comment whose reply got lost may have cost points, and says so', async () => {
  const generateContentPackage = () => Promise.reject(new ApiRequestError(0, {}, '服务器连接失败，请稍后重试'));
  const comments = createBuyerComments({ generateContentPackage });
  comments.want('show', 'comment', texts);
  comments.photosAccepted('show');
  await expect.poll(() => comments.cards.getState()[0]?.message).toBe('连接中断，本次可能已扣点');
});

test('copies what the seller has made of it, and says when there is nothing to copy', async () => {
  const writeText = vi.fn(async () => undefined);
  vi.stubGlobal('navigator', { clipboard: { writeText } });
  const comments = createBuyerComments({ generateContentPackage: async () => ({ data: { body: '很好看' } }) });
  comments.want('show', 'comment', texts);
  comments.photosAccepted('show');
  // Fetches the card from the store each time, as an edit or a copy changes what it says.
  const card = () => comments.cards.getState()[0] as Parameters<typeof comments.copyBuyerShowComment>[0];
  await expect.poll(() => card().status).toBe('succeeded');
  // The edited text goes to the clipboard without its outer blanks; the text of only a blank
  // further down counts as nothing to copy.
  comments.edit(card().id, ' 真的很好看 ');
  await comments.copyBuyerShowComment(card());
  expect([writeText.mock.calls, card().actionMessage]).toEqual([[['真的很好看']], '评语已复制']);
  comments.edit(card().id, ' ');
  await comments.copyBuyerShowComment(card());
  expect(card().actionMessage).toBe('暂无可复制内容');
});
