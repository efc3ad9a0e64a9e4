import { isReviewStatusText } from '../../core/base/task-status.ts';
import { keyOfText, pageNameOf } from '../page-names.ts';

/** The service names kinds and states by codes of many ages, the pages of this program by Chinese words. */

const typeLabels = new Map(
  Object.entries({
    product: '四图生成',
    product_main: '四图生成',
    product_main_ai: 'AI 四图生成',
    detail: '详情页生成',
    white: '白底图',
    white_bg: '白底图',
    sku: 'SKU 图片',
    poster: '图片生成',
    multi_image: '图片生成',
    buyer_show: '买家秀生成',
    buyer_show_batch: '买家秀批量',
    video: '视频生成',
    video_generation: '视频生成',
    short_video_script: '视频脚本文案',
    live_selling_script: '口播带货脚本',
    store_visit_script: '探店脚本',
    xiaohongshu_note: '小红书笔记',
    douyin_post: '抖音图文',
    douyin_image_text: '抖音图文',
    title_copy: '标题文案',
    topic: '选题生成',
    hot_clone: '爆款参考',
    asset_library: '资产库',
    style_library: '风格库',
    task_center: '统一任务队列',
  }),
);

const stateLabels = new Map(
  Object.entries({
    completed: '已完成',
    complete: '已完成',
    done: '已完成',
    succeeded: '已完成',
    success: '已完成',
    failed: '失败',
    failure: '失败',
    error: '失败',
    queued: '排队中',
    queue: '排队中',
    pending: '排队中',
    processing: '处理中',
    running: '处理中',
    generating: '生成中',
    submitted: '已提交',
    uploading: '上传中',
    saving: '保存中',
    timeout: '处理超时',
  }),
);

export function withoutUnderscores(text: string): string {
  return text.replaceAll('_', ' ');
}

const labelOf = (text: string) => pageNameOf(text) ?? typeLabels.get(keyOfText(text));

export function taskCenterTypeLabel(text: string): string {
  return labelOf(text) ?? (withoutUnderscores(text) || '生成任务');
}

/** A name that only repeats the kind of the task is none. */
export function taskCenterTaskName(name: string, typeLabel: string): string {
  const key = keyOfText(name);
  return key === '' || key === keyOfText(typeLabel) ? typeLabel : (labelOf(name) ?? name);
}

export type TaskCenterStatus = 'succeeded' | 'failed' | 'running' | 'unknown';

/**
 * These words decide under which filter a task is found, here and nowhere else: a result that could not be saved counts as
 * failed, one that came in part as succeeded.
 */
const statusWords: readonly (readonly [words: RegExp, status: TaskCenterStatus])[] = [
  [/完成|成功|succeed|success|completed|done/i, 'succeeded'],
  [/失败|异常|超时|failed|error/i, 'failed'],
  [/排队|上传|处理中|生成中|等待|running|pending|processing/i, 'running'],
];

export function taskCenterStatusKind(text: string): TaskCenterStatus {
  if (isReviewStatusText(text)) return 'running';
  return statusWords.find(([words]) => words.test(text))?.[1] ?? 'unknown';
}

export function taskCenterStatusLabel(text: string): string {
  return stateLabels.get(keyOfText(text)) ?? (text || '-');
}
