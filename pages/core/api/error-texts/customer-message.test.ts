/*
 * Pins how failure and progress texts become what a seller reads, as tables of input and wanted
 * sentence. customerMessage sends its text through publicStatusText, then asks its rules, then
 * safeUserMessage, so a change in a lower function can show up in several tables.
 * friendlyErrorText goes its own way with its own rules.
 */
import { describe, expect, it } from 'vitest';
import { ApiRequestError } from '../../base/request-errors.ts';
import { customerMessage, friendlyErrorText, publicStatusText } from './customer-message.ts';
import { safeUserMessage } from './technical-text.ts';

// "TypeError: Failed to fetch" loses its network sense because a technical text turns into the
// general failure before the rules are asked; the bare "Failed to fetch" still reaches them.
describe('customerMessage', () => {
  it.each([
    ['服务器连接失败，请稍后重试', '服务器连接失败，请稍后重试'],
    ['生成服务暂时不可用，请稍后重试', '该功能处理通道暂未开通，请联系客服处理'],
    ['processor not ready', '该功能处理通道暂未开通，请联系客服处理'],
    ['Failed to fetch', '网络连接失败，请检查网络后重试'],
    ['TypeError: Failed to fetch', '操作失败，请稍后重试'],
    ['ENOENT D:\\photos\\shoe.png', '操作失败，请稍后重试'],
    ['目录没有写入权限 EACCES', '目录没有写入权限，请重新选择目录'],
    ['没有权限访问文件，或文件正被其他程序使用', '没有权限访问文件，或文件正被其他程序使用'],
    ['没有权限', '当前账号没有权限，请联系主账号或管理员'],
    ['模型忙', '生成服务繁忙，请稍后重试'],
    ['图片尺寸过小', '图片尺寸过小'],
    ['something odd', '操作失败，请稍后重试'],
    ['', '操作失败，请稍后重试'],
  ])('%s: %s', (message, sentence) => {
    expect(customerMessage(new ApiRequestError(500, {}, message))).toBe(sentence);
    expect(customerMessage(message)).toBe(sentence);
  });
});

// 等待恢复 counts as recovery wording, so 超时 then picks the text; with no known outcome it is 正在恢复连接.
// A saved line only has its address replaced.
it.each([
  ['已保存到 https://cdn.example.com/a.png', '已保存到 [素材地址]'],
  ['任务超时，等待恢复', '处理超时，结果将自动更新'],
  ['请稍候，正在继续查询', '正在恢复连接'],
  ['请手动查询，任务已取消', '任务已取消'],
  ['task_id: 8812', '操作失败，请稍后重试'],
  ['生成中 40%', '生成中 40%'],
  ['', ''],
])('shows the status line "%s" as "%s"', (text, shown) => {
  expect(publicStatusText(text)).toBe(shown);
});

describe('safeUserMessage', () => {
  it.each([
    'HTTP 502',
    'HTTP502',
    '错误\n    at submit (app.js:1:2)',
    '{"detail": "x"}',
    'apikey = 12',
    'invalid_size_param',
    '\\\\server\\share',
    '找不到：/home/user',
    'bearer: abc',
    'server_busy',
    'Error : x',
    'SELECT id FROM tasks',
    'update tasks set x',
    'SQL错误',
    '["a"]',
    '见 /files/list',
    '服务端内部异常',
    '任务号：8812',
    'see HTTPS://example.com',
  ])('hides %j', (text) => {
    expect(safeUserMessage(text, '请重试')).toBe('请重试');
  });

  // IMG_20240101_123456 would pass for an internal name, but a file name after ： is cut out before
  // the patterns are tried.
  it.each([
    '尺寸为 3:4/1:1',
    '请上传 JPG/PNG 图片',
    '选择更新 SET 套餐',
    '任务号已复制',
    '图片无法读取：IMG_20240101_123456 (2).jpg',
    '文件格式不支持：unknown_1.tiff',
    '场景图上传失败，已跳过：图片无法读取：IMG_2031_0001.jpg；模特图上传失败，已跳过：图片无法读取：IMG_2031_0002.jpg',
  ])('keeps %j', (text) => {
    expect(safeUserMessage(` ${text} `, '请重试')).toBe(text);
  });
});

// Classes are asked before customer words, so the host name in the fifth row outweighs its 图片.
it.each([
  ['', '操作失败，请稍后重试。'],
  ['NetworkError when fetching', '网络异常'],
  ['处理超时', '服务响应超时'],
  ['该功能未开通', '权限不足'],
  ['api.example.cn 拒绝了图片', '服务暂时不可用，请稍后重试。'],
  ['Request  failed', '服务暂时不可用，请稍后重试。'],
  ['图片不能为空', '图片不能为空'],
  ['未知情况', '操作失败，请稍后重试。'],
])('the class of "%s" is "%s"', (text, shown) => {
  expect(friendlyErrorText(text)).toBe(shown);
});

// The wildcards are capped at 100 and 200 characters. An unbounded one would scan on from each 手动,
// in time that grows with the square of the length.
it.each(['\n', 'a', '请', '手动', 'SELECT '])('endless %j in a note holds nothing up', (piece) => {
  const text = `图${piece.repeat(2_000_000)}任务号：8812`;
  expect([customerMessage(text), friendlyErrorText(text)]).toEqual(['操作失败，请稍后重试', '操作失败，请稍后重试。']);
});
