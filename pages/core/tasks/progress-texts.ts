import { payloadHasResultUrls } from '../base/result-addresses.ts';
import { isTaskDone, isTaskFailed } from '../base/status-words.ts';
import { taskProgressFromResponse, taskStatusFromResponse } from '../base/task-replies.ts';
import { imageTaskPollTimeoutMs } from './poll-task.ts';
import { publicTaskFailureMessage } from './public-texts.ts';

type TaskMediaKind = 'image' | 'video';

const generationBusyMessages = [
  'AI理解中，正在分析商品素材',
  '正在读取提示词，整理生成要求',
  '正在匹配商品结构与画面布局',
  '正在规划文案与视觉层级',
  '正在生成高清大图，请保持软件开启',
  '正在校验生成结果',
  '正在准备本地预览',
];

const videoBusyMessages = [
  '正在解析视频脚本',
  '正在整理镜头节奏',
  '正在匹配参考画面',
  '正在创建视频任务',
  '正在等待生成队列',
  '正在生成视频画面',
  '正在准备视频预览',
];

/** The service rarely reports progress, so the time waited stands for it; one poll stands for three seconds. */
const pollMs = 3_000;

const kinds = {
  image: {
    from: 72,
    to: 94,
    spanMs: imageTaskPollTimeoutMs,
    busy: generationBusyMessages,
    done: '生成完成，正在准备本地预览',
  },
  video: { from: 35, to: 92, spanMs: 2_400_000, busy: videoBusyMessages, done: '视频生成完成，正在准备本地预览' },
};

const clamp = (value: number, low: number, high: number) => Math.min(Math.max(value, low), high);

const pollsBefore = (pollCount: number) => Math.max(Math.round(pollCount), 1) - 1;

/** The progress of a stored status. */
export function statusProgress(status: string, fallback = 45): number {
  if (isTaskDone(status) || isTaskFailed(status)) return 100;
  if (status.includes('上传')) return 25;
  if (status.includes('提交')) return 40;
  return status.includes('排队') ? 50 : fallback;
}

/** Quick at first, then ever slower: it reaches its end only when the longest expected time is over. */
export function simulatedTaskProgress(pollCount: number, kind: TaskMediaKind): number {
  const { from, to, spanMs } = kinds[kind];
  const waited = clamp((pollsBefore(pollCount) * pollMs) / spanMs, 0, 1);
  return Math.round(from + (to - from) * Math.sqrt(waited));
}

export function displayTaskProgress(reply: unknown, pollCount: number, kind: TaskMediaKind): number {
  const status = taskStatusFromResponse(reply);
  if (isTaskDone(status) || isTaskFailed(status)) return 100;
  const progress = Math.max(Math.round(taskProgressFromResponse(reply) ?? 0), simulatedTaskProgress(pollCount, kind));
  return payloadHasResultUrls(reply) ? progress : Math.min(progress, kinds[kind].to);
}

function waitedText(waitedMs: number): string {
  const total = Math.round(waitedMs / 1_000);
  if (total < 60) return `已等待${Math.max(total, 1)}秒`;
  const seconds = total % 60;
  return `已等待约${Math.floor(total / 60)}分${seconds ? `${seconds}秒` : '钟'}`;
}

/** The line that a page shows while it polls. */
export function publicGenerationProgressDetail(reply: unknown, pollCount: number, kind: TaskMediaKind): string {
  const { busy, done } = kinds[kind];
  const status = taskStatusFromResponse(reply);
  if (isTaskFailed(status)) return publicTaskFailureMessage(reply);
  if (isTaskDone(status) || payloadHasResultUrls(reply)) return done;
  const before = pollsBefore(pollCount);
  // The last line is left out of the rotation: it speaks of results.
  const line = busy[before % (busy.length - 1)];
  const waiting = before >= 7 ? `，${waitedText(before * pollMs)}，仍在自动查询` : '';
  return `${line}${waiting} ${clamp(displayTaskProgress(reply, pollCount, kind), 1, 99)}%`;
}
