/*
 * Builds receipts from sample service replies and checks which are accepted, which count as final,
 * and which are refused with what text. The helpers make a reply that fits its request, and each
 * case then changes the part it is about. An accepted receipt also goes through JSON and the check
 * for stored records, which ends in the same builder and so must give the same receipt again. The
 * last table starts from a valid receipt and replaces one top-level field at a time.
 */
import { describe, expect, test } from 'vitest';
import {
  assertGenerationV2TerminalReceipt,
  buildGenerationV2TerminalReceipt,
  generationV2TerminalReceiptHasResults,
  type ReceiptRequest,
} from './terminal-receipt.ts';

const [first, second] = ['https://cdn.example.com/1.png', 'https://cdn.example.com/2.png'];
const request = (count: number): ReceiptRequest => ({
  model: 'image_gpt_2_5',
  client_request_id: 'r1',
  output_count: count,
});

/**
 * These values must fit request(): the same model and client_request_id, with the task id also at
 * the end of query_path. The builder checks identity before it looks at results, so a mismatch
 * here would hide the refusal that a case is about.
 */
const identity = {
  success: true,
  model_id: 'image_gpt_2_5',
  client_request_id: 'r1',
  task_id: 'v2_1',
  query_path: '/client/generation-v2/tasks/v2_1',
  terminal: true,
};
/**
 * The second argument can replace top-level fields such as partial_success, but not data, which is
 * written after it.
 */
const completed = (data: object, more: object = {}) => ({
  ...identity,
  status: 'completed',
  ...more,
  data: { status: 2, ...data },
});
const failed = (data: object, more: object = {}) => ({
  ...identity,
  status: 'failed',
  ...more,
  data: { status: 3, ...data },
});
/**
 * Without an address the spread adds no key, so done(1) is a completed output that has no
 * result_url yet.
 */
const done = (index: number, url?: string) => ({ index, status: 'completed', ...(url && { result_url: url }) });
/**
 * The builder reads these nulls as missing: the count falls back to the request's, the charge is
 * left out and partial_success becomes false.
 */
const nulls = { output_count: null, charged_points: null, partial_success: null };
const lost = (index: number) => ({ index, status: 'failed', error_code: 'UPSTREAM' });

describe('a finished task', () => {
  // A receipt can be valid and still not final. With done(0, first) and done(1), two outputs are
  // completed but only one has an address, so the answer is false. With done(0, first) and
  // lost(1), the one completed output has its address and the answer is true. A failed task is
  // final at once, as no result can follow.
  test.each([
    ['one picture', 1, completed({ result_urls: [first] }, { charged_points: '0.80' }), true],
    ['every picture', 2, completed({ result_urls: [first, second], outputs: [done(1, second), done(0, first)] }), true],
    ['some pictures', 2, completed({ outputs: [done(0, first), lost(1)] }, { partial_success: true }), true],
    ['an address that is still missing', 2, completed({ outputs: [done(0, first), done(1)] }), false],
    ['no picture yet', 1, completed({ result_urls: null }), false],
    ['one picture and nulls', 1, completed({ result_urls: [first], outputs: null }, nulls), true],
    [
      'some pictures and nulls',
      2,
      completed(
        {
          outputs: [
            { ...done(0, first), error_code: null },
            { ...lost(1), result_url: null },
          ],
        },
        { ...nulls, partial_success: true },
      ),
      true,
    ],
    ['nothing at all', 2, failed({ outputs: [lost(0), lost(1)] }), true],
  ])('with %s is final: %4$s', (_, count, reply, final) => {
    const receipt = buildGenerationV2TerminalReceipt(reply, request(count), 'v2_1');
    expect(generationV2TerminalReceiptHasResults(receipt)).toBe(final);
    const stored: unknown = JSON.parse(JSON.stringify(receipt));
    // Comparing the JSON texts also compares the order of the keys, which toEqual would ignore.
    expect(JSON.stringify(assertGenerationV2TerminalReceipt(stored, request(count), 'v2_1'))).toBe(
      JSON.stringify(receipt),
    );
  });

  test('is written in one order, with the charge as the service wrote it', () => {
    // Index 1 comes first and its keys are shuffled. The builder sorts by index and writes each
    // output anew, so neither order reaches the receipt. The reply has no result_urls, so that
    // list is taken from the sorted outputs.
    const outputs = [{ result_url: second, status: 'completed', index: 1 }, done(0, first)];
    const reply = completed({ outputs, note: 1 }, { charged_points: '0.80', output_count: 2, note: 1 });
    // Both notes are dropped, since the builder copies known fields only. The charge stays the
    // text "0.80"; as a number it would lose its last zero.
    expect(JSON.stringify(buildGenerationV2TerminalReceipt(reply, request(2)))).toBe(
      '{"receipt_version":1,"success":true,"model_id":"image_gpt_2_5","client_request_id":"r1","task_id":"v2_1",' +
        '"query_path":"/client/generation-v2/tasks/v2_1","output_count":2,"status":"completed","terminal":true,' +
        `"charged_points":"0.80","partial_success":false,"data":{"status":2,"result_urls":["${first}","${second}"],` +
        `"outputs":[{"index":0,"status":"completed","result_url":"${first}"},` +
        `{"index":1,"status":"completed","result_url":"${second}"}]}}`,
    );
  });

  const two = [done(0, first), done(1, second)];
  // The builder stops at its first refusal, so each reply must pass the checks that come before
  // the one it is meant for. For example, the failed reply with a result asks for one picture:
  // with two, the missing outputs would be refused first.
  test.each([
    [
      'is still running',
      1,
      { ...identity, terminal: false, status: 'running', data: { status: 1 } },
      '终态凭据与原输出任务不一致',
    ],
    ['has another count', 2, completed({}, { output_count: 1 }), '终态凭据与原输出任务不一致'],
    ['has an odd charge', 1, completed({}, { charged_points: '-1' }), '终态凭据点数格式无效'],
    ['is partial as a text', 2, completed({}, { partial_success: 'true' }), '终态凭据部分完成标记无效'],
    ['is a part of one', 1, completed({}, { partial_success: true }), '终态凭据部分完成标记与输出数不一致'],
    ['failed in part', 2, failed({}, { partial_success: true }), '终态凭据部分完成标记与输出数不一致'],
    ['has too many results', 1, completed({ result_urls: [first, second] }), '终态凭据结果数量无效'],
    [
      'has a result with a password',
      1,
      completed({ result_urls: ['https://a:b@c.example'] }),
      '素材必须为已上传的无凭据 HTTP/HTTPS 地址',
    ],
    ['has too many outputs', 1, completed({ outputs: two }), '终态凭据输出索引无效'],
    ['counts from one', 2, completed({ outputs: [done(1, first), done(2, second)] }), '终态凭据输出索引或状态无效'],
    ['has an output twice', 2, completed({ outputs: [done(0, first), done(0, second)] }), '终态凭据输出索引或状态无效'],
    ['has a broken error mark', 1, failed({ outputs: [{ ...lost(0), error_code: 'a\nb' }] }), '终态凭据错误标记无效'],
    ['has a failed result', 1, failed({ outputs: [{ ...lost(0), result_url: first }] }), '失败输出不能作为可保存结果'],
    [
      'lists the results in another order',
      2,
      completed({ result_urls: [second, first], outputs: two }),
      '终态凭据结果与原索引不一致',
    ],
    ['failed with a success', 1, failed({ outputs: [done(0)] }), '失败凭据不能包含成功输出'],
    ['hides a failure', 2, completed({ outputs: [done(0, first), lost(1)] }), '部分失败不能标记为全部完成'],
    ['has results without outputs', 2, completed({ result_urls: [first, second] }), '终态凭据必须保留完整的原输出索引'],
    ['failed with a result', 1, failed({ result_urls: [first] }), '失败凭据不能保存结果'],
  ])('is no receipt when it %s', (_, count, reply, refusal) => {
    // An Error makes toThrow compare the whole message, while a plain text would also match a part
    // of it.
    expect(() => buildGenerationV2TerminalReceipt(reply, request(count))).toThrow(new Error(refusal));
  });

  test('belongs to a request', () => {
    const reply = completed({ result_urls: [first] });
    // The empty id is refused before the reply is read. The id r2 below gets further and fails
    // when the reply's own r1 is compared with it.
    const nobody = { ...request(1), client_request_id: '' };
    expect(() => buildGenerationV2TerminalReceipt(reply, nobody)).toThrow('终态凭据缺少原请求身份');
    const other = { ...request(1), client_request_id: 'r2' };
    expect(() => buildGenerationV2TerminalReceipt(reply, other)).toThrow('专用任务响应不完整或身份不一致');
  });
});

// A stored receipt is held to stricter rules than a reply: an unknown key is refused even when its
// value is null, whereas the builder ignores a note in a reply. No expected task id is passed in
// these cases, but query_path still ends in v2_1 when task_id becomes v2_2.
test.each([
  [{ receipt_version: 2 }, '本地终态凭据版本或输出身份无效'],
  [{ output_count: 2 }, '本地终态凭据版本或输出身份无效'],
  [{ note: null }, '图片/视频请求含未登记或服务端保留字段，请重新获取生成参数'],
  [{ data: [] }, '本地终态凭据缺少结果'],
  [{ data: { status: 2, note: 1 } }, '图片/视频请求含未登记或服务端保留字段，请重新获取生成参数'],
  [{ data: { status: 2, outputs: [null] } }, '本地终态凭据索引无效'],
  [{ task_id: 'v2_2' }, '专用任务响应不完整或身份不一致，请保留原请求标识并恢复查询；不要重新生成'],
])('a stored receipt changed by %j is refused', (difference, refusal) => {
  const receipt = buildGenerationV2TerminalReceipt(completed({ result_urls: [first] }), request(1));
  expect(() => assertGenerationV2TerminalReceipt({ ...receipt, ...difference }, request(1))).toThrow(
    new Error(refusal),
  );
});
