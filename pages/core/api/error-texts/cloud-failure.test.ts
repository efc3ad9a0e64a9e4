import { describe, expect, it } from 'vitest';
import { apiErrorMessage, copywritingErrorMessage } from './cloud-failure.ts';

describe('the sentence of a failed cloud call', () => {
  it.each<[status: number, payload: unknown, sentence: string]>([
    [500, { data: { error_code: 'account_permission_denied' }, detail: 'network' }, '当前账号没有权限，请联系管理员'],
    [403, { code: 'UPSTREAM_FAILED' }, '生成服务暂时不可用，请稍后重试'],
    [400, { detail: 'first_frame image is required' }, '当前视频模型需要 1 张首帧图，请上传参考图片后再生成。'],
    [503, { detail: 'model_not_configured' }, '该功能处理通道暂未开通，请联系客服处理'],
    [
      422,
      { detail: [{ type: 'string_too_long', loc: ['body', 'content'] }] },
      '工单内容过长，请缩短描述或取消诊断日志后重试',
    ],
    [422, { detail: [{ loc: ['body', 'content'] }] }, '工单内容过长，请缩短描述或取消诊断日志后重试'],
    [401, { detail: '您的账号已在其他设备登录' }, '账号已在其他设备登录，本设备已下线'],
    [401, { reason: 'device_replaced' }, '账号已在其他设备登录，本设备已下线'],
    [502, { detail: '提示词正在审核中' }, '提示词正在审核，请稍后重试'],
    [502, {}, '生成服务暂时不可用，请稍后重试'],
    [0, { code: 'network_error' }, '服务器连接失败，请稍后重试'],
    [400, { detail: '上游拒绝' }, '生成服务暂时不可用，请稍后重试'],
    [401, { detail: '账号或密码错误' }, '账号或密码错误'],
    [401, { detail: 'token expired' }, '登录状态已失效，请重新登录后重试'],
    [403, { detail: '登录设备数量已达 3 台' }, '登录设备数量已达 3 台。'],
    [403, { detail: '登录设备过多，请求号：8812' }, '账号登录设备已达上限，请联系管理员'],
    [403, { detail: '权限不足' }, '请求被拒绝，请稍后重试'],
    [404, { detail: '没有找到' }, '接口暂不可用，请联系管理员'],
    [504, {}, '生成服务响应超时，请稍后重试'],
    [500, { detail: 'rate limit exceeded' }, '发送太频繁'],
    [500, { detail: 'rate_limited' }, '发送太频繁'],
    [500, { detail: 'failed to generate image' }, 'failed to generate image。'],
    [422, { detail: 'output_count must be 4' }, '输出张数未通过服务端校验，请联系管理员确认生成规则'],
    [422, { detail: 'invalid_size_param: width' }, '任务参数未通过服务端校验，请联系管理员确认接口规则'],
    [400, { detail: 'invalid_size_param: width' }, '操作失败，请稍后重试'],
    [422, { detail: '素材已失效' }, '素材地址未通过服务端校验，请稍后重试'],
    [422, { detail: '缺少必填项' }, '提交参数不完整，请检查后重试'],
    // An address keeps the earlier rule from naming the service.
    [400, { detail: 'provider http://10.0.0.1 refused' }, '生成服务暂时不可用，请稍后重试'],
    [400, { detail: '输出数量不正确' }, '输出张数未通过服务端校验，请联系管理员确认生成规则'],
    [400, { detail: '工作区不存在' }, '任务参数未通过服务端校验，请联系管理员确认接口规则'],
    [402, { detail: '余额不足' }, '额度不足或扣点校验未通过'],
    [400, { detail: 'forbidden' }, '请求被拒绝，请稍后重试'],
    [400, { detail: '请先登录' }, '登录状态已失效，请重新登录后重试'],
    [400, { detail: 'wrong password' }, '账号或密码错误'],
    // The names of the reply's fields count.
    [500, { message: '文件损坏', upload_id: 'u1' }, '素材上传失败，请稍后重试'],
    [500, { detail: '短信服务异常' }, '短信服务暂不可用，请稍后重试'],
    [503, { detail: 'maintenance' }, '当前服务暂不可用，请稍后重试'],
    [400, { detail: '验证码已过期' }, '验证码已过期'],
    [400, { detail: 'verify code incorrect' }, '验证码错误'],
    [400, { detail: '图片尺寸不符合要求' }, '图片尺寸不符合要求。'],
    [400, '图片尺寸不符合要求。', '图片尺寸不符合要求。'],
    [400, { detail: { text: '说明' }, msg: '请换一张图片' }, '请换一张图片。'],
    [500, undefined, '操作失败，请稍后重试'],
  ])('%d %j: %s', (status, payload, sentence) => {
    expect(apiErrorMessage(status, payload)).toBe(sentence);
  });
});

describe('the sentence of the content generator', () => {
  it.each<[status: number, payload: unknown, sentence: string]>([
    [405, {}, '文案接口暂未上线，请联系管理员'],
    [400, { detail: '请重新登录' }, '登录状态已失效，请重新登录后重试'],
    [402, { detail: '主账号余额不足，还差 3 点' }, '主账号余额不足，还差 3 点。'],
    [402, { detail: '余额不足 (insufficient balance)' }, '主账号余额不足，请充值后再试'],
    [403, { detail: 'daily quota reached' }, 'daily quota reached。'],
    [403, { detail: 'quota_limit_reached' }, '子账号额度不足，请联系主账号调整额度'],
    [400, { detail: '卖点不能为空' }, '卖点不能为空。'],
    [502, {}, '生成服务暂时不可用，请稍后重试'],
  ])('%d %j: %s', (status, payload, sentence) => {
    expect(copywritingErrorMessage(status, payload)).toBe(sentence);
  });
});

it.each([
  [403, '登录设备数量已达上限'],
  [400, '图片尺寸不符合要求'],
])('an endless reason of a refusal (%d) leaves room for the tasks', (status, reason) => {
  const payload = { detail: reason.padEnd(5_000, '，请更换') };
  const expected = payload.detail.slice(0, 1_000);
  expect(apiErrorMessage(status, payload)).toBe(expected);
});
